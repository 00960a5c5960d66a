#include "imagesample/PictureTone.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace zarvine {

namespace {

float Clamp01(float value) { return std::clamp(value, 0.0f, 1.0f); }

template <typename Function>
ToneColour EachChannel(ToneColour colour, Function&& function) {
  return {function(colour.red), function(colour.green), function(colour.blue)};
}

ToneColour HsvToRgb(float hue, float saturation, float value) {
  const float sector = (hue - std::floor(hue)) * 6;
  const auto channel = [&](float offset) {
    const float k = std::fmod(offset + sector, 6.0f);
    return value - value * saturation * std::clamp(std::min(k, 4 - k), 0.0f, 1.0f);
  };
  return {channel(5), channel(3), channel(1)};
}

ToneColour TurnHue(ToneColour colour, float turns) {
  if (turns == 0) return colour;
  const auto [red, green, blue] = colour;
  const float most = std::max({red, green, blue}), range = most - std::min({red, green, blue});
  float hue = 0;
  if (range > 1e-8f) {
    hue = most == red     ? (green - blue) / range
          : most == green ? (blue - red) / range + 2
                          : (red - green) / range + 4;
  }
  return HsvToRgb(hue / 6 + turns, most > 1e-8f ? range / most : 0, most);
}

float AddContrast(float channel, float contrast) {
  return Clamp01((channel - 0.5f) * contrast + 0.5f);
}

// The colour's distance as a whole with that of its most different channel.
float Distance(ToneColour difference) {
  const auto [red, green, blue] = difference;
  return 0.4f * std::sqrt((red * red + green * green + blue * blue) / 3) +
         0.6f * std::max({red, green, blue});
}

float Luma(ToneColour colour) {  // Rec. 709
  return Clamp01(0.2126f * colour.red + 0.7152f * colour.green + 0.0722f * colour.blue);
}

float SmoothStep(float x) { return x * x * (3 - 2 * x); }

}  // namespace

float ContrastExcess(float contrast) { return std::max(std::max(contrast, 0.2f) - 1, 0.0f); }

ToneColour SampleImageBilinear(const iplug::Picture& picture, float x, float y) {
  x = std::clamp(x, 0.0f, float(picture.width - 1));
  y = std::clamp(y, 0.0f, float(picture.height - 1));
  const int left = int(x), top = int(y);
  const size_t right = size_t(std::min(left + 1, picture.width - 1));
  const size_t bottom = size_t(std::min(top + 1, picture.height - 1));
  const float toRight = x - float(left), toBottom = y - float(top);
  const uint8_t* upper = picture.rgba.data() + size_t(top) * size_t(picture.width) * 4;
  const uint8_t* lower = picture.rgba.data() + bottom * size_t(picture.width) * 4;
  const auto channel = [&](size_t c) {
    const size_t from = size_t(left) * 4 + c, to = right * 4 + c;
    const float above = Between(float(upper[from]), float(upper[to]), toRight);
    const float below = Between(float(lower[from]), float(lower[to]), toRight);
    return Between(above, below, toBottom) / 255;
  };
  return {channel(0), channel(1), channel(2)};
}

ToneColour AdjustColor(const ColourChange& change, ToneColour colour) {
  return EachChannel(TurnHue(colour, change.hueTurns), [&](float channel) {
    return AddContrast(change.gain * channel, change.contrast);
  });
}

ToneColour EstimateBackgroundColor(const iplug::Picture& picture, const ColourChange& change) {
  const int width = picture.width, height = picture.height;
  const int right = std::max(width - 1, 0), bottom = std::max(height - 1, 0);
  const int inX = std::min(width / 16, right), inY = std::min(height / 16, bottom);
  const int farX = std::max(right - inX, 0), farY = std::max(bottom - inY, 0);
  const int places[16][2] = {{0, 0},
                             {right, 0},
                             {0, bottom},
                             {right, bottom},
                             {inX, inY},
                             {farX, inY},
                             {inX, farY},
                             {farX, farY},
                             {right / 4, 0},
                             {right / 2, 0},
                             {3 * right / 4, 0},
                             {right / 4, bottom},
                             {right / 2, bottom},
                             {3 * right / 4, bottom},
                             {0, bottom / 2},
                             {right, bottom / 2}};
  std::array<float, 16> reds, greens, blues;
  for (size_t i = 0; i < 16; ++i) {
    const ToneColour seen = SampleImageBilinear(picture, float(places[i][0]), float(places[i][1]));
    const ToneColour colour = AdjustColor({change.gain, 1, change.hueTurns}, seen);
    reds[i] = colour.red, greens[i] = colour.green, blues[i] = colour.blue;
  }
  const auto middle = [](std::array<float, 16>& values) {
    std::sort(values.begin(), values.end());
    return (values[6] + values[7] + values[8] + values[9]) / 4;
  };
  return {middle(reds), middle(greens), middle(blues)};
}

ToneColour ToneWithBackground(const ColourChange& change, ToneColour background, ToneColour pixel) {
  pixel = EachChannel(TurnHue(pixel, change.hueTurns),
                      [&](float channel) { return Clamp01(change.gain * channel); });
  const float floor = std::min(0.014f * ContrastExcess(change.contrast) + 0.022f, 0.11f);
  const float distance =
      Distance({std::abs(pixel.red - background.red), std::abs(pixel.green - background.green),
                std::abs(pixel.blue - background.blue)});
  const float share = SmoothStep(Clamp01((distance - floor) / std::max(1.25f * floor, 0.04f)));
  const auto tone = [&](float channel, float behind) {
    return AddContrast(behind + (channel - behind) * share, change.contrast);
  };
  return {tone(pixel.red, background.red), tone(pixel.green, background.green),
          tone(pixel.blue, background.blue)};
}

float ForegroundValue(int mode, ToneColour pixel, ToneColour background, float contrast) {
  background = EachChannel(background, [&](float c) { return AddContrast(c, contrast); });
  const auto distance = [](float channel, float behind) {
    return std::abs(channel - behind) / std::max({behind, 1 - behind, 0.5f});
  };
  const float excess = ContrastExcess(contrast);
  const float floor = std::min(0.035f * excess + 0.045f, 0.28f);
  const float whole =
      Distance({distance(pixel.red, background.red), distance(pixel.green, background.green),
                distance(pixel.blue, background.blue)});
  const float mask =
      std::pow(Clamp01((Clamp01(whole) - floor) / std::max(1 - floor, 1e-5f)), 1 + 0.2f * excess);
  if (mode == 1) return mask;
  const float behind = Luma(background);
  return behind + (Luma(pixel) - behind) * SmoothStep(Clamp01(3 * mask));
}

}  // namespace zarvine
