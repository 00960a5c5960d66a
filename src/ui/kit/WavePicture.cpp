#include "ui/kit/WavePicture.h"

#include <algorithm>

#include "dsp/Waveforms.h"
#include "ui/kit/BlockButtons.h"
#include "ui/kit/EditorStyles.h"

namespace zarvine {

namespace {

// Something that looks like noise and stays the same at a place.
double StillNoise(int place) {
  uint32_t bits = Xorshift((uint32_t(place) + 1) * 2654435761u);
  return 2 * RandomUnit(bits) - 1;
}

double ValueAt(const WavePicture& picture, double position, int place) {
  constexpr int kRandomStep = 7;  // how long a random square stays, in layout units
  const double width = std::clamp(picture.pulseWidth, 0.05, 0.95);
  switch (picture.wave) {
    case kWaveCustom:
      return picture.drawn.Lookup(WarpPhase(position, width));
    case kWaveNoise:
      return StillNoise(place);
    case kWaveRandomSquare:
      return StillNoise(place / kRandomStep) > 0 ? 1 : -1;
    default: {
      uint32_t noise = 0;
      return WaveReader{.drawn = nullptr, .noise = noise}.Read(picture.wave, position, width);
    }
  }
}

}  // namespace

void WavePicture::Draw(IGraphics& g, const IRECT& r) const {
  constexpr float kReach = 0.38f;  // of the height, for a full level
  g.FillRect(kValueBoxColour, r);
  g.DrawRect(kValueFrameColour, r);
  const float scale = DisplayScale(r);
  const int points = 2 * std::max(1, int(r.Width() / scale));
  for (int i = 0; i <= points; ++i) {
    const double value = sign * ValueAt(*this, double(i) / points, i / 2);
    const float x = r.L + float(i) / 2 * scale;
    const float y = r.CentreY() - float(value) * kReach * r.Height();
    i == 0 ? g.PathMoveTo(x, y) : g.PathLineTo(x, y);
  }
  const float thickness = wave == kWaveNoise ? 1 : 2.5f;  // else it would become a block
  g.PathStroke(kAccentColour, thickness * scale, {.join = LineJoin::Round});
}

}  // namespace zarvine
