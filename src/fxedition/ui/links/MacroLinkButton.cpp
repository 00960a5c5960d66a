#include "fxedition/ui/links/MacroLinkButton.h"

#include "fxedition/ui/Editor.h"
#include "fxedition/ui/links/Links.h"
#include "ui/kit/LinkHandle.h"

namespace fxedition {

MacroLinkButton::MacroLinkButton(const IRECT& r, int source) : IControl(r), mSource(source) {
  mDblAsSingleClick = true;
}

void MacroLinkButton::OnMouseDown(float x, float y, const IMouseMod&) {
  mGesture.Press(*this, mSource, mRECT, x, y);
}

void MacroLinkButton::OnMouseDrag(float x, float y, float, float, const IMouseMod&) {
  mGesture.Drag(x, y);
}

void MacroLinkButton::OnMouseUp(float x, float y, const IMouseMod&) { mGesture.Release(x, y); }
void MacroLinkButton::OnTouchCancelled(float, float, const IMouseMod&) { mGesture.Cancel(); }

void MacroLinkButton::OnMouseOver(float x, float y, const IMouseMod& mod) {
  IControl::OnMouseOver(x, y, mod);
  EditorOf(*this).links->Highlight(mSource);
}

void MacroLinkButton::OnMouseOut() {
  IControl::OnMouseOut();
  EditorOf(*this).links->Highlight(kNoSource);
}

void MacroLinkButton::Draw(IGraphics& g) {
  const bool selected = EditorOf(*this).links->mode.source == mSource;
  DrawLinkHandle(g, mRECT, mSource, selected, mMouseIsOver);
}

}  // namespace fxedition
