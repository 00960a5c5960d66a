#include "fxedition/ui/block/PluginScrollControl.h"

#include <algorithm>

#include "fxedition/ui/Editor.h"
#include "fxedition/ui/block/BlockPages.h"

namespace fxedition {

PluginScrollControl::PluginScrollControl() : IControl({}) { mDblAsSingleClick = true; }

float PluginScrollControl::MostX() const {
  return std::max(0.0f, kMargin + kBlocks * kBlockPitch - mRECT.Width());
}
float PluginScrollControl::MostY() const { return std::max(0.0f, kBottom - kTop - mRECT.Height()); }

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
    if (child.control->IsHidden() == shown) child.control->Hide(!shown);
  }
}

// ---- Moves ----

void PluginScrollControl::OnResize() {
  for (auto [offset, most] : {std::pair{&mX, MostX()}, {&mY, MostY()}}) {
    offset->target = std::min(offset->target, most);
    offset->current = std::min(offset->current, most);
  }
}

void PluginScrollControl::Step() {
  if (!mX.IsMoving() && !mY.IsMoving()) return;
  const float x = mX.Whole(), y = mY.Whole();
  mX.Step(MostX());
  mY.Step(MostY());
  if (mX.Whole() == x && mY.Whole() == y) return;
  UpdateChildLayout();
  EditorOf(*this).RedrawAll();
}

void PluginScrollControl::OnMouseWheel(float, float, const IMouseMod& mod, float notches) {
  constexpr float kNotch = 30;
  GlidingOffset& offset = mod.S ? mX : mY;
  offset.target = std::clamp(offset.target - notches * kNotch, 0.0f, mod.S ? MostX() : MostY());
}

void PluginScrollControl::OnMouseDown(float, float, const IMouseMod& mod) { mPanning = mod.A; }

void PluginScrollControl::OnMouseDrag(float, float, float dX, float dY, const IMouseMod&) {
  if (!mPanning) return;
  mX.target = std::clamp(mX.target - dX, 0.0f, MostX());
  mY.target = std::clamp(mY.target - dY, 0.0f, MostY());
}

void PluginScrollControl::OnMouseUp(float, float, const IMouseMod&) { mPanning = false; }

}  // namespace fxedition
