/*
 * Makes a table of colours for brightness from 0 to 1, mixing in a straight line between the stops
 * of the chosen palette. SpectrumPainter only looks its pixels up there, so the mixing is done
 * once for a painter and not for each pixel.
 */
#include "spectrometer/SpectrumPalettes.h"

#include <algorithm>
#include <cstring>

namespace zarvine {

namespace {

struct PaletteStop {
  float position;
  uint8_t rgba[4];
};

constexpr int kStops = 8;
using Palette = std::array<PaletteStop, kStops>;

// Quiet parts are see-through. Those with fewer stops end in the same white twice.
constexpr PaletteStop kClear{0, {0, 0, 0, 0}}, kWhite{1, {255, 255, 255, 255}};
// The place in this list is the number that the settings hold, so reordering changes what a stored
// choice shows. Positions must rise from 0 to 1, as the search in MakeSpectrumColours only goes
// forward.
constexpr Palette kPalettes[kSpectrumPalettes] = {
    {{kClear,  // Zarvine
      {0.05f, {10, 20, 90, 45}},
      {0.15f, {30, 60, 220, 110}},
      {0.32f, {130, 20, 190, 175}},
      {0.50f, {210, 25, 140, 225}},
      {0.68f, {255, 115, 10, 245}},
      {0.85f, {255, 230, 40, 255}},
      kWhite}},
    {{kClear,  // Nephrite
      {0.05f, {0, 40, 25, 45}},
      {0.15f, {0, 95, 55, 110}},
      {0.35f, {0, 175, 85, 175}},
      {0.58f, {0, 240, 125, 230}},
      {0.80f, {80, 255, 200, 255}},
      kWhite,
      kWhite}},
    {{kClear,  // Cyan
      {0.05f, {0, 30, 70, 45}},
      {0.15f, {0, 70, 160, 110}},
      {0.35f, {0, 150, 235, 175}},
      {0.58f, {0, 215, 255, 230}},
      {0.80f, {120, 245, 255, 255}},
      kWhite,
      kWhite}},
    {{kClear,  // Amethyst
      {0.05f, {40, 8, 55, 45}},
      {0.15f, {95, 15, 115, 110}},
      {0.35f, {155, 35, 195, 175}},
      {0.58f, {210, 60, 245, 230}},
      {0.80f, {250, 130, 255, 255}},
      kWhite,
      kWhite}},
    {{kClear,  // Solar
      {0.05f, {65, 10, 10, 45}},
      {0.15f, {160, 20, 20, 110}},
      {0.38f, {235, 85, 0, 175}},
      {0.62f, {255, 195, 25, 230}},
      {0.82f, {255, 250, 140, 255}},
      kWhite,
      kWhite}},
    {{kClear,  // Mono
      {0.05f, {25, 30, 38, 45}},
      {0.15f, {55, 60, 70, 110}},
      {0.38f, {120, 130, 145, 175}},
      {0.65f, {185, 195, 210, 230}},
      {0.85f, {235, 240, 250, 255}},
      kWhite,
      kWhite}},
};

}  // namespace

SpectrumColours MakeSpectrumColours(int palette) {
  const Palette& stops = kPalettes[std::clamp(palette, 0, kSpectrumPalettes - 1)];
  SpectrumColours colours;
  // Starts at 1 so that there is a stop before it. The last x is exactly 1 and halts at the first
  // white, so a second white is not reached and the division below never meets two equal
  // positions.
  size_t next = 1;
  for (size_t i = 0; i < colours.size(); ++i) {
    const float x = float(i) / float(colours.size() - 1);
    while (stops[next].position < x) ++next;
    const PaletteStop &from = stops[next - 1], &to = stops[next];
    // In the first palette, x = 0.1 lies halfway between 0.05 and 0.15, so alpha is 77.5, cut to
    // 77. The byte difference is an int, so a channel may fall as well as rise.
    const float share = (x - from.position) / (to.position - from.position);
    uint8_t rgba[4];
    for (int c = 0; c < 4; ++c) {
      rgba[c] = uint8_t(float(from.rgba[c]) + float(to.rgba[c] - from.rgba[c]) * share);
    }
    // Copying the bytes keeps red first in memory whatever the byte order of the machine.
    std::memcpy(&colours[i], rgba, sizeof rgba);
  }
  return colours;
}

}  // namespace zarvine
