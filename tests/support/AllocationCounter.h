#pragma once

#include <cstdint>

// Counts what the calling thread takes from and gives back to the heap while it lives, through
// malloc, new or any library. The audio thread must do neither.
class AllocationCounter {
 public:
  AllocationCounter();
  int64_t Allocations() const;
  int64_t Frees() const;

 private:
  int64_t mAllocations, mFrees;  // of the thread when the counter was made
};
