#pragma once

#include <bit>
#include <cstdint>
#include <cstring>
#include <string_view>

namespace iplug::igraphics {

// Running 64-bit hash, for telling shapes and pictures apart. Start with any number but 0.
inline uint64_t HashIn(uint64_t hash, uint64_t value) {
  hash = (hash ^ value) * 0x9E3779B97F4A7C15ull;
  return hash ^ hash >> 32;
}
inline uint64_t HashIn(uint64_t hash, int first, int second) {
  return HashIn(hash, uint64_t(uint32_t(first)) << 32 | uint32_t(second));
}
inline uint64_t HashIn(uint64_t hash, float first, float second) {
  return HashIn(hash, std::bit_cast<int>(first), std::bit_cast<int>(second));
}
inline uint64_t HashIn(uint64_t hash, std::string_view text) {
  hash = HashIn(hash, text.size());
  for (size_t i = 0; i < text.size(); i += 8) {
    uint64_t word = 0;
    std::memcpy(&word, text.data() + i, text.size() - i < 8 ? text.size() - i : 8);
    hash = HashIn(hash, word);
  }
  return hash;
}

}  // namespace iplug::igraphics
