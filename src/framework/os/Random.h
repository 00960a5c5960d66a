#pragma once

#include <cstdint>

namespace iplug {

constexpr int kRand15Max = 32767;

// Pseudo-random whole number 0..32767. Every thread has a generator of its own: no lock, so the
// audio thread may call it.
int Rand15();

// Restarts this thread's generator, for repeatable runs.
void SeedRand15(uint32_t seed);

}  // namespace iplug
