#include "framework/os/Random.h"

namespace iplug {

namespace {
// In a plug-in module, thread-locals of the usual kind would be allocated when the audio thread
// first uses them.
[[gnu::tls_model("initial-exec")]] thread_local uint32_t randomState = 1;
}  // namespace

int Rand15() {
  randomState = randomState * 214013u + 2531011u;
  return int(randomState >> 16) & kRand15Max;
}

void SeedRand15(uint32_t seed) { randomState = seed; }

}  // namespace iplug
