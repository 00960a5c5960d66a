#pragma once

#include <cstdint>

namespace zarvine {

// The next state of a small random generator; 0 stays 0.
inline uint32_t Xorshift(uint32_t x) {
  x ^= x << 13;
  x ^= x >> 17;
  return x ^ x << 5;
}

// Chance that is the same each time: near numbers give values that have nothing in common.
inline uint32_t MixBits(uint32_t x) {
  x = (x ^ x >> 16) * 0x7feb352d;
  x = (x ^ x >> 15) * 0x846ca68b;
  return x ^ x >> 16;
}

// A value 0..1, from the next state.
inline double RandomUnit(uint32_t& state) { return (state = Xorshift(state)) / 4294967295.0; }

}  // namespace zarvine
