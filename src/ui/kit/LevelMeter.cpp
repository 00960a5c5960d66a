/*
 * Polls a callback for a stereo level and paints it as two bars. IsDirty compares the current
 * level with the one that Draw last stored, so a slow drift adds up until it exceeds the tolerance
 * and causes a repaint. The level of a bar becomes decibels, then a place from 0 to 1 that sets
 * both its length and the one colour of its whole filled part.
 */
#include "ui/kit/LevelMeter.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace zarvine {

namespace {

constexpr float kRange = 63, kFullLevel = 60 / kRange;  // dB; where 0 dB is

float PlaceOf(float level) {
  // Written negated so that NaN, too, gives an empty bar; zero doesn't reach the logarithm. A
  // level of 0.5 is about -6 dB, hence 54 / 63 = 0.86.
  if (!(level >= 1e-6f)) return 0;
  return std::clamp((20 * std::log10(level) + 60) / kRange, 0.0f, 1.0f);
}

IColor ColourAt(float place) {
  constexpr float kHigh = 0.75f, kClose = 0.94f;
  if (place < kHigh) return IColor::Opaque(80 + int(place / kHigh * 150), 200, 50);
  if (place < kClose) {
    return IColor::Opaque(255, 200 - int((place - kHigh) / (kClose - kHigh) * 100), 50);
  }
  const int white = int((place - kClose) / (1 - kClose) * 255);
  return IColor::Opaque(255, white, white);
}

void DrawBar(IGraphics& g, const IRECT& r, float level) {
  g.FillRect({40, 80, 0, 0}, r);
  const float place = PlaceOf(level);
  if (place > 0.001f) {
    const float end = r.L + r.Width() * place;
    g.FillRect(ColourAt(place), {r.L, r.T, end, r.B});
    g.FillRect({60, 255, 255, 255}, {r.L, r.T, end, r.T + 1});
  }
  const float full = r.L + r.Width() * kFullLevel;
  g.DrawLine({80, 255, 255, 255}, full, r.T, full, r.B);
}

}  // namespace

bool StereoLevel::LooksLike(const StereoLevel& other) const {
  constexpr float kLeast = 0.001f;
  return std::fabs(left - other.left) <= kLeast && std::fabs(right - other.right) <= kLeast;
}

LevelMeterControl::LevelMeterControl(const IRECT& r, Level level)
    : IControl(r), mLevel(std::move(level)) {
  mIgnoreMouse = true;
}

bool LevelMeterControl::IsDirty() {
  // While the meter is hidden, the callback isn't asked here.
  return IControl::IsDirty() || (!mHide && !mLevel().LooksLike(mShown));
}

void LevelMeterControl::Draw(IGraphics& g) {
  mShown = mLevel();
  const IRECT& r = mRECT;
  g.FillRect(IColor::Opaque(10, 10, 12), r);
  g.DrawRect({100, 50, 50, 60}, r);
  // Six units go to the gaps above, between and below: a height of 26 leaves two bars of 10.
  const float height = (r.Height() - 6) / 2, top = r.T + 2;
  const IRECT left{r.L + 2, top, r.R - 2, top + height};
  DrawBar(g, left, mShown.left);
  DrawBar(g, left.Move(0, height + 2), mShown.right);
}

}  // namespace zarvine
