#pragma once

#include <xmmintrin.h>

namespace iplug {

// While it lives, its thread counts with denormal numbers as zero: they cost a hundred times the
// time of others.
class DenormalGuard {
 public:
  DenormalGuard() : mSaved(_mm_getcsr()) { _mm_setcsr(mSaved | kFlushToZero | kDenormalsAreZero); }
  ~DenormalGuard() { _mm_setcsr(mSaved); }
  DenormalGuard(const DenormalGuard&) = delete;
  DenormalGuard& operator=(const DenormalGuard&) = delete;

 private:
  static constexpr unsigned kFlushToZero = 0x8000, kDenormalsAreZero = 0x0040;
  const unsigned mSaved;
};

}  // namespace iplug
