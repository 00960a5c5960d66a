#include "ui/modulation/SourceHandle.h"

#include "ui/shell/Editor.h"

namespace zarvine {

SourceHandle::SourceHandle(const IRECT& r, int source) : IControl(r), mSource(source) {
  mDblAsSingleClick = true;
}

bool SourceHandle::IsSelected() const { return EditorOf(*this).linkMode.source == mSource; }

void SourceHandle::OnMouseDown(float x, float y, const IMouseMod&) {
  mGesture.Press(*this, mSource, mTargetRECT, x, y);
}

void SourceHandle::OnMouseDrag(float x, float y, float, float, const IMouseMod&) {
  mGesture.Drag(x, y);
}

void SourceHandle::OnMouseUp(float x, float y, const IMouseMod&) { mGesture.Release(x, y); }
void SourceHandle::OnTouchCancelled(float, float, const IMouseMod&) { mGesture.Cancel(); }

void SourceHandle::OnMouseOver(float x, float y, const IMouseMod& mod) {
  IControl::OnMouseOver(x, y, mod);
  HighlightSource(*this, mSource, mTargetRECT, true);
}

void SourceHandle::OnMouseOut() {
  IControl::OnMouseOut();
  HighlightSource(*this, mSource, mTargetRECT, false);
}

}  // namespace zarvine
