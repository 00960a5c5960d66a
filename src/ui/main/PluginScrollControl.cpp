#include "ui/main/PluginScrollControl.h"

#include "ui/shell/Editor.h"

namespace zarvine {

PluginScrollControl::PluginScrollControl(const IRECT& r) : IControl(r) {}

void PluginScrollControl::OnResize() {
  if (GetUI()) UpdateChildLayout(true);
}

void PluginScrollControl::UpdateChildLayout(bool /*force*/) {
  Editor& editor = EditorOf(*this);
  const bool covered = editor.IsAnyOverlayOpen();
  for (const PanelChild& child : editor.panelChildren) {
    const IRECT r = child.place.Move(-mOffsetX, mRECT.T - kStripTop - mOffsetY);
    const bool inside = r.IsEmpty() || mRECT.Intersects(r);
    child.control->Hide(covered || !inside || !editor.IsOnShownPage(child));
    if (inside) child.control->SetTargetAndDrawRECTs(r);
  }
}

void PluginScrollControl::ScrollToOscillator(int oscillator) {
  mOffsetX = kBlockPitch * float(oscillator);
  UpdateChildLayout(true);
}

void PluginScrollControl::Draw(IGraphics&) {}
bool PluginScrollControl::IsHit(float, float) const { return false; }

}  // namespace zarvine
