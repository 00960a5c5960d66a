/*
 * A switch on the oscillator's solo slot, which asks for a redraw at idle ticks while it is on.
 * OnAttached enters it among the editor's idle listeners; without that no tick would arrive.
 */
#include "ui/oscillator/SoloButton.h"

#include "engine/ParamIndex.h"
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

void SoloButton::Draw(IGraphics& g) { DrawSoloFace(g, Face(), IsOn(), mMouseIsOver); }

}  // namespace zarvine
