#pragma once

#include <algorithm>
#include <cstdint>
#include <cstring>

namespace iplug::igraphics {

// Blending of one row of premultiplied ARGB pixels. Rounding depends on nothing but the pixel, so
// any division into tiles and threads gives the same picture.

// x * y / 255, rounded.
inline uint32_t Scale255(uint32_t x, uint32_t y) { return (x * y + 127) / 255; }

// ground * (256 - weight) / 256 + colour * weight / 256 for each channel, weight 0..256.
inline uint32_t Mix(uint32_t ground, uint32_t colour, uint32_t weight) {
  const uint32_t rest = 256 - weight;
  const uint32_t even =
      ((ground & 0xFF00FF) * rest + (colour & 0xFF00FF) * weight + 0x800080) >> 8 & 0xFF00FF;
  const uint32_t odd =
      ((ground >> 8 & 0xFF00FF) * rest + (colour >> 8 & 0xFF00FF) * weight + 0x800080) & 0xFF00FF00;
  return even | odd;
}
inline uint32_t To256(uint32_t alpha) { return alpha + (alpha >> 7); }  // 0..255 -> 0..256

// One colour (alpha 255) with the same coverage everywhere.
inline void BlendEven(uint32_t* to, int count, uint32_t colour, uint32_t coverage) {
  if (coverage == 0) return;
  if (coverage == 255) {
    std::fill_n(to, count, colour);
    return;
  }
  const uint32_t weight = To256(coverage);
  for (int i = 0; i < count; ++i) to[i] = Mix(to[i], colour, weight);
}

// Four pixels at a time, as vectors that the compiler maps to the processor's: twice as fast as
// what it makes of a loop. Same result as Mix.
using FourPixels = uint32_t __attribute__((vector_size(16)));
using EightHalves = uint16_t __attribute__((vector_size(16)));

inline FourPixels Load(const uint32_t* from) {
  FourPixels pixels;
  std::memcpy(&pixels, from, sizeof pixels);
  return pixels;
}
inline void Store(uint32_t* to, FourPixels pixels) { std::memcpy(to, &pixels, sizeof pixels); }

// Mix with one multiplication: ground * 256 + (colour - ground) * weight, which may pass below 0 on
// its way. Each pixel has a weight of its own.
inline FourPixels MixFour(FourPixels ground, FourPixels colour, FourPixels weight) {
  const auto share = EightHalves(weight | weight << 16);
  const auto mix = [&](FourPixels g, FourPixels c) {
    const auto from = EightHalves(g & 0xFF00FF);
    return (from << 8) + (EightHalves(c & 0xFF00FF) - from) * share + 128;
  };
  return FourPixels(mix(ground, colour) >> 8) | FourPixels(mix(ground >> 8, colour >> 8) & 0xFF00);
}

// The weights of four pixels from a mask and an alpha, as To256(Scale255(mask, alpha)).
inline FourPixels MaskWeights(uint32_t mask, uint16_t alpha) {
  using Bytes = uint8_t __attribute__((vector_size(16)));
  // Each mask byte moves to a pixel of its own, in two steps that every processor has.
  const auto pairs = EightHalves(__builtin_shufflevector(
      Bytes(FourPixels{mask}), Bytes{}, 0, 16, 1, 17, 2, 18, 3, 19, 4, 20, 5, 21, 6, 22, 7, 23));
  const auto covered =
      EightHalves(__builtin_shufflevector(pairs, EightHalves{}, 0, 8, 1, 9, 2, 10, 3, 11));
  const EightHalves product = covered * alpha + 128;
  const auto weight = FourPixels((product + (product >> 8)) >> 8);  // as Scale255
  return weight + (weight >> 7);
}

// One colour (alpha 255) through a mask.
inline void BlendMask(uint32_t* to, const uint8_t* mask, int count, uint32_t colour,
                      uint32_t alpha) {
  const FourPixels colours = {colour, colour, colour, colour};
  for (; count >= 4; count -= 4, to += 4, mask += 4) {
    uint32_t covered;
    std::memcpy(&covered, mask, sizeof covered);
    if (covered == 0) continue;  // most of a ring's box
    Store(to, MixFour(Load(to), colours, MaskWeights(covered, uint16_t(alpha))));
  }
  for (int i = 0; i < count; ++i) to[i] = Mix(to[i], colour, To256(Scale255(mask[i], alpha)));
}

// Premultiplied pixels, through a mask when there is one.
inline void BlendPixels(uint32_t* to, const uint32_t* from, const uint8_t* mask, int count,
                        uint32_t alpha) {
  const auto over = [](FourPixels source, FourPixels ground) {
    const FourPixels opacity = source >> 24;
    return source + MixFour(ground, FourPixels{}, opacity + (opacity >> 7));
  };
  if (!mask && alpha == 255) {
    for (; count >= 4; count -= 4, to += 4, from += 4) Store(to, over(Load(from), Load(to)));
  }
  for (int i = 0; i < count; ++i) {
    const uint32_t weight = To256(mask ? Scale255(mask[i], alpha) : alpha);
    const uint32_t source = weight == 256 ? from[i] : Mix(0, from[i], weight);
    const uint32_t opacity = source >> 24;
    to[i] = opacity == 255 ? source : source + Mix(to[i], 0, To256(opacity));
  }
}

}  // namespace iplug::igraphics
