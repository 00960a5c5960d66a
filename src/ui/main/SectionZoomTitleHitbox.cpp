#include "ui/main/SectionZoomTitleHitbox.h"

#include "ui/main/PluginScrollControl.h"
#include "ui/shell/Editor.h"

namespace zarvine {

SectionZoomTitleHitbox::SectionZoomTitleHitbox(const IRECT& r, int section)
    : BlockWidget(r), mSection(section) {
  mDblAsSingleClick = true;
}

void SectionZoomTitleHitbox::OnMouseDown(float x, float y, const IMouseMod& mod) {
  PluginScrollControl& panel = *EditorOf(*this).scrollControl;
  if (mod.A) return panel.BeginPan(x, y);
  panel.ToggleZoomAt(x, y, mSection);
}

void SectionZoomTitleHitbox::OnMouseDrag(float x, float y, float dX, float dY,
                                         const IMouseMod& mod) {
  EditorOf(*this).scrollControl->OnMouseDrag(x, y, dX, dY, mod);
}

void SectionZoomTitleHitbox::OnMouseUp(float x, float y, const IMouseMod& mod) {
  EditorOf(*this).scrollControl->OnMouseUp(x, y, mod);
}

void SectionZoomTitleHitbox::Draw(IGraphics& g) {
  const bool zoomed = EditorOf(*this).scrollControl->Scroll().zoom == mSection;
  if (zoomed || mMouseIsOver) g.DrawRoundRect({zoomed ? 230 : 150, 255, 255, 255}, mRECT, 2, 1);
}

}  // namespace zarvine
