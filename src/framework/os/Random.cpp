#include "framework/os/Random.h"

namespace iplug {

namespace {
thread_local uint32_t randomState = 1;
}

int Rand15() {
  randomState = randomState * 214013u + 2531011u;
  return int(randomState >> 16) & kRand15Max;
}

void SeedRand15(uint32_t seed) { randomState = seed; }

}  // namespace iplug
