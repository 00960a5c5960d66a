#include "ui/main/PluginScrollBackground.h"

#include "ui/main/PluginScrollControl.h"
#include "ui/shell/Editor.h"

namespace zarvine {

PluginScrollBackground::PluginScrollBackground(const IRECT& r) : IControl(r) {
  mDblAsSingleClick = true;
}

void PluginScrollBackground::OnMouseDown(float x, float y, const IMouseMod& mod) {
  Editor& editor = EditorOf(*this);
  if (editor.linkMode.IsPicking() && !editor.linkMode.IsDragging()) return editor.CancelLinkMode();
  editor.CloseTransients();
  if (mod.A) editor.scrollControl->BeginPan(x, y);
}

void PluginScrollBackground::OnMouseDrag(float x, float y, float dX, float dY,
                                         const IMouseMod& mod) {
  EditorOf(*this).scrollControl->OnMouseDrag(x, y, dX, dY, mod);
}

void PluginScrollBackground::OnMouseUp(float x, float y, const IMouseMod& mod) {
  EditorOf(*this).scrollControl->OnMouseUp(x, y, mod);
}

void PluginScrollBackground::OnMouseWheel(float x, float y, const IMouseMod& mod, float notches) {
  EditorOf(*this).scrollControl->OnMouseWheel(x, y, mod, notches);
}

}  // namespace zarvine
