#include "ui/main/LevelMeterControl.h"

#include <algorithm>
#include <cmath>

#include "plugin/AllThemes.h"
#include "plugin/Zarvine.h"
#include "ui/shell/Editor.h"

namespace zarvine {

namespace {

constexpr float kRange = 63, kFullLevel = 60 / kRange;  // dB; where 0 dB is

float PlaceOf(float level) {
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

LevelMeterControl::LevelMeterControl(const IRECT& r, int oscillator)
    : IControl(r), mOscillator(oscillator) {
  mIgnoreMouse = true;
}

void LevelMeterControl::OnAttached() { EditorOf(*this).idleListeners.push_back(this); }

LevelMeterControl::Levels LevelMeterControl::Now() const {
  const auto& level = PluginOf(*this).capture.oscillatorLevels[size_t(mOscillator)];
  return {level.left, level.right};
}

void LevelMeterControl::OnIdleTick() {
  if (mHide) return;
  const Levels now = Now();
  constexpr float kLeast = 0.001f;
  if (std::fabs(now.left - mShown.left) > kLeast || std::fabs(now.right - mShown.right) > kLeast) {
    SetDirty(false);
  }
}

void LevelMeterControl::Draw(IGraphics& g) {
  mShown = Now();
  g.FillRect(IColor::Opaque(10, 10, 12), mRECT);
  g.DrawRect({100, 50, 50, 60}, mRECT);
  const float height = (mRECT.Height() - 6) / 2, top = mRECT.T + 2;
  const IRECT left{mRECT.L + 2, top, mRECT.R - 2, top + height};
  DrawBar(g, left, mShown.left);
  DrawBar(g, left.Move(0, height + 2), mShown.right);
}

}  // namespace zarvine
