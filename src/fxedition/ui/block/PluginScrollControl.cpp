/*
 * Scrolls a strip by moving the controls that were added to it. Wheel and drag move two offsets,
 * and StepScrollAnimation advances them and lays the children out again once a whole value has
 * changed. Each place is computed from the child's unscrolled rectangle, so errors don't add up.
 */
#include "fxedition/ui/block/PluginScrollControl.h"

#include <algorithm>

#include "fxedition/ui/Editor.h"
#include "fxedition/ui/block/BlockPages.h"

namespace fxedition {

PluginScrollControl::PluginScrollControl() : IControl({}) { mDblAsSingleClick = true; }

// ---- Children ----

void PluginScrollControl::AddChild(IControl* control, int block, int page) {
  mChildren.push_back({control, control->mRECT, block, page});
}

void PluginScrollControl::UpdateChildLayout() {
  const ZarvineFX& effects = PluginOf(*this);
  for (const Child& child : mChildren) {
    const IRECT r = child.place.Move(-mX.Whole(), -mY.Whole());
    const bool shown =
        !IsHidden() && r.Intersects(mRECT) && IsPageShown(effects, child.block, child.page);
    // Lines lead to those beyond the window, too.
    if (!IsHidden() && child.control->mRECT != r) child.control->SetTargetAndDrawRECTs(r);
    // Equal values mean that the control's state is wrong, so Hide is called only for a change.
    if (child.control->IsHidden() == shown) child.control->Hide(!shown);
  }
}

// ---- Moves ----

void PluginScrollControl::OnResize() {
  // Eight blocks make a strip of 4340, so a width of 1100 leaves 3240 to scroll. A window wider
  // than the strip gives 0.
  mX.SetMost(std::max(0.0f, kMargin + kBlocks * kBlockPitch - mRECT.Width()));
  mY.SetMost(std::max(0.0f, kBottom - kTop - mRECT.Height()));
}

void PluginScrollControl::StepScrollAnimation() {
  if (!mX.IsMoving() && !mY.IsMoving()) return;
  const float x = mX.Whole(), y = mY.Whole();
  mX.Step();
  mY.Step();
  if (mX.Whole() == x && mY.Whole() == y) return;
  UpdateChildLayout();
  EditorOf(*this).RedrawAll();
}

void PluginScrollControl::OnMouseWheel(float, float, const IMouseMod& mod, float notches) {
  constexpr float kNotch = 30;
  (mod.S ? mX : mY).MoveBy(-notches * kNotch);
}

void PluginScrollControl::OnMouseDown(float, float, const IMouseMod& mod) { mPanning = mod.A; }

void PluginScrollControl::OnMouseDrag(float, float, float dX, float dY, const IMouseMod&) {
  if (!mPanning) return;
  mX.MoveBy(-dX);
  mY.MoveBy(-dY);
}

void PluginScrollControl::OnMouseUp(float, float, const IMouseMod&) { mPanning = false; }

}  // namespace fxedition
