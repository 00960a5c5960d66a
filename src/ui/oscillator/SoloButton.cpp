#include "ui/oscillator/SoloButton.h"

#include <cmath>

#include "engine/ParamIndex.h"
#include "framework/core/Clock.h"
#include "ui/kit/BlockButtons.h"
#include "ui/shell/Editor.h"

namespace zarvine {

SoloButton::SoloButton(const IRECT& r, int oscillator)
    : ReleaseButton(r, ParamIndex::Block(oscillator, kSlotSolo)) {}

void SoloButton::OnAttached() { EditorOf(*this).idleListeners.push_back(this); }

void SoloButton::OnIdleTick() {
  if (IsOn() && !mHide && !EditorOf(*this).IsAnyOverlayOpen()) SetDirty(false);
}

void SoloButton::OnClick(const IMouseMod& mod) { ToggleSwitch(*this, mod); }

void SoloButton::Draw(IGraphics& g) {
  IColor fill = mMouseIsOver ? IColor::Opaque(130, 130, 140) : IColor::Opaque(100, 100, 110);
  IColor outline = mMouseIsOver ? IColor::Opaque(180, 180, 190) : IColor::Opaque(140, 140, 150);
  if (IsOn()) {
    constexpr double kPulse = 6;  // radians per second
    const double light = 0.6 + 0.4 * std::sin(kPulse * double(Now()) * 1e-9);
    fill = mMouseIsOver ? IColor::Opaque(240, 70, 70) : IColor::Opaque(220, 50, 50);
    fill.A = int(255 * light);
    outline = IColor::Opaque(255, 100, 100);
  }
  DrawSquareButton(g, Face(), fill, outline);
  DrawSquareLabel(g, Face(), "S", IColor::Opaque(255, 255, 255));
}

}  // namespace zarvine
