#pragma once

#include <array>
#include <cstdint>

namespace zarvine {

// An order in which what moves others comes before them: `sources[i]` has a bit for each that moves
// i. In a circle the first one begins.
template <size_t count>
std::array<uint8_t, count> OrderBySources(const std::array<unsigned, count>& sources) {
  std::array<uint8_t, count> order{};
  unsigned left = (1u << count) - 1;
  for (uint8_t& next : order) {
    next = uint8_t(__builtin_ctz(left));
    for (unsigned bits = left; bits; bits &= bits - 1) {
      const int i = __builtin_ctz(bits);
      if (sources[size_t(i)] & left) continue;
      next = uint8_t(i);
      break;
    }
    left &= ~(1u << next);
  }
  return order;
}

}  // namespace zarvine
