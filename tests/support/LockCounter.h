#pragma once

#include <cstdint>

// Counts the calls of the calling thread that wait for another one, if need be: locks that it
// doesn't only try, and conditions. The audio thread makes none.
class LockCounter {
 public:
  LockCounter();
  int64_t Locks() const;

 private:
  const int64_t mLocks;  // of the thread when the counter was made
};
