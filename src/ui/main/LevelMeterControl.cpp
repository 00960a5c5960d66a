#include "ui/main/LevelMeterControl.h"

#include "plugin/Capture.h"
#include "plugin/Zarvine.h"
#include "ui/shell/Editor.h"

namespace zarvine {

LevelMeterControl::LevelMeterControl(const IRECT& r, int oscillator)
    : IControl(r), mOscillator(oscillator) {
  mIgnoreMouse = true;
}

void LevelMeterControl::OnAttached() { EditorOf(*this).idleListeners.push_back(this); }

StereoLevel LevelMeterControl::Now() const {
  const auto& level = PluginOf(*this).capture.oscillatorLevels[size_t(mOscillator)];
  return {level.left, level.right};
}

void LevelMeterControl::OnIdleTick() {
  if (!mHide && !Now().LooksLike(mShown)) SetDirty(false);
}

void LevelMeterControl::Draw(IGraphics& g) {
  mShown = Now();
  DrawLevelMeter(g, mRECT, mShown);
}

}  // namespace zarvine
