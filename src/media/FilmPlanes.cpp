/*
 * Turns RGB pictures into a plane of brightness and two colour planes of half the width and
 * height, in whole numbers only. The weights are worked out at compile time as fractions of 15
 * bits. PaintPlanes walks the rows and leaves each one, or each pair for the colours, to a loop
 * that handles many pixels.
 */
#include "media/FilmPlanes.h"

#include "dsp/HotLoops.h"

namespace ZarvineVideoMedia {

namespace {

// A plane's value is offset + red * r + green * g + blue * b.
constexpr int kBits = 15;  // of the fractions below

struct Weights {
  int red, green, blue;
};

constexpr double kRed = 0.2126, kGreen = 0.7152, kBlue = 0.0722;  // shares of brightness, BT.709
constexpr int kDarkest = 16, kBrightSteps = 219, kGrey = 128, kColourSteps = 224;

// The cast to int cuts towards zero, so half a step is added away from zero first. Red's share of
// brightness is 0.2126 * 219 / 255 * 32768, which gives 5983.
constexpr Weights Scaled(double red, double green, double blue, double scale) {
  const auto weight = [&](double share) {
    const double value = share * scale / 255 * (1 << kBits);
    return int(value < 0 ? value - 0.5 : value + 0.5);
  };
  return {weight(red), weight(green), weight(blue)};
}

constexpr Weights kBrightness = Scaled(kRed, kGreen, kBlue, kBrightSteps);
// The scale lets full blue reach 112 above the middle and full yellow 112 below, so values stay
// within 16 to 240. Red's plane works likewise, and greys land on 128.
constexpr Weights kBlueness = Scaled(-kRed, -kGreen, 1 - kBlue, kColourSteps / (2 * (1 - kBlue)));
constexpr Weights kRedness = Scaled(1 - kRed, -kGreen, -kBlue, kColourSteps / (2 * (1 - kRed)));

ZARVINE_HOT void PaintBrightness(const uint32_t* __restrict pixels, uint8_t* __restrict to,
                                 int count) {
  // The darkest value plus a half, for rounding. White sums to 255 * 28142 and comes out as 235,
  // black as 16.
  constexpr int kOffset = (kDarkest << kBits) + (1 << (kBits - 1));
  for (int i = 0; i < count; ++i) {
    const int red = pixels[i] & 255, green = pixels[i] >> 8 & 255, blue = pixels[i] >> 16 & 255;
    to[i] = uint8_t(
        (red * kBrightness.red + green * kBrightness.green + blue * kBrightness.blue + kOffset) >>
        kBits);
  }
}

// The mean colours of squares of four pixels, from two rows that are read in pairs of pixels.
ZARVINE_HOT void PaintColours(const uint64_t* __restrict upper, const uint64_t* __restrict lower,
                              uint8_t* __restrict blueness, uint8_t* __restrict redness,
                              int count) {
  // Two bits more, because the sums below are of four pixels: the shift also divides by 4.
  constexpr int kSumBits = kBits + 2;
  constexpr int kOffset = (kGrey << kSumBits) + (1 << (kSumBits - 1));
  constexpr uint64_t kEveryOther = 0x00FF'00FF'00FF'00FF;
  for (int i = 0; i < count; ++i) {
    // Each colour gets 16 bits to itself. Four values add up to 1020 at most, so nothing carries
    // into its neighbour.
    const uint64_t redBlue = (upper[i] & kEveryOther) + (lower[i] & kEveryOther);
    const uint64_t greens = (upper[i] >> 8 & kEveryOther) + (lower[i] >> 8 & kEveryOther);
    const auto sums = uint32_t(redBlue + (redBlue >> 32));
    const int red = sums & 0xFFFF, blue = int(sums >> 16);
    // The mask drops the sum of the fourth bytes, which lies above the greens.
    const int green = (greens + (greens >> 32)) & 0xFFFF;
    const auto value = [&](const Weights& weights) {
      return uint8_t((red * weights.red + green * weights.green + blue * weights.blue + kOffset) >>
                     kSumBits);
    };
    blueness[i] = value(kBlueness);
    redness[i] = value(kRedness);
  }
}

}  // namespace

void PaintPlanes(const Frame& picture, const iplug::Mp4Encoder::Planes& planes) {
  const auto row = [&](int y) {
    return picture.pixels.data() + size_t(y) * size_t(picture.width) * 4;
  };
  const auto at = [&](int plane, int y) {
    // Rows are a stride apart, which can be more than the width.
    return planes.data[plane] + ptrdiff_t(y) * planes.stride[plane];
  };
  for (int y = 0; y < picture.height; ++y) {
    PaintBrightness(reinterpret_cast<const uint32_t*>(row(y)), at(0, y), picture.width);
  }
  // An odd last row or column would get no colour, hence the even size.
  for (int y = 0; y < picture.height / 2; ++y) {
    PaintColours(reinterpret_cast<const uint64_t*>(row(2 * y)),
                 reinterpret_cast<const uint64_t*>(row(2 * y + 1)), at(1, y), at(2, y),
                 picture.width / 2);
  }
}

}  // namespace ZarvineVideoMedia
