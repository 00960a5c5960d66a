/*
 * Passes presses, drags and releases on a handle to its LinkGesture, and highlights the source
 * while the pointer is over it. Whether the handle is selected is read from the editor's linkMode,
 * so it also changes when the mode is ended elsewhere. Derived classes call DrawFace from their
 * Draw for the common look.
 */
#include "ui/modulation/SourceHandle.h"

#include "ui/kit/EditorStyles.h"
#include "ui/kit/SourceColours.h"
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
// Doesn't go through Release, so the point where the touch broke off isn't taken for a drop.
void SourceHandle::OnTouchCancelled(float, float, const IMouseMod&) { mGesture.Cancel(); }

void SourceHandle::OnMouseOver(float x, float y, const IMouseMod& mod) {
  IControl::OnMouseOver(x, y, mod);
  HighlightSource(*this, mSource, mTargetRECT, true);
}

void SourceHandle::OnMouseOut() {
  IControl::OnMouseOut();
  HighlightSource(*this, mSource, mTargetRECT, false);
}

void SourceHandle::DrawFace(IGraphics& g, const Face& face) const {
  const IColor colour = ModSourceColour(mSource);
  const bool selected = IsSelected();
  const float s = face.scale;
  IColor fill = colour;
  // A selected source turns white all over, except during a drag, when only its outline does.
  if (selected && !EditorOf(*this).linkMode.IsDragging()) {
    fill = kWhite;
  } else if (!selected && mMouseIsOver) {
    fill = colour.WithAlpha(229);
  }
  g.FillRoundRect(fill, mRECT.Grow(-s), 3 * s);
  g.DrawRoundRect(selected ? kWhite : colour, mRECT, 3 * s, 1.5f * s);

  const auto write = [&](float size, const std::string& text, const IRECT& r) {
    // The ink is chosen to suit the fill, so the fill must be settled before any text is written.
    g.DrawText(Bold(size * s, InkOn(fill)), text, r);
  };
  const float middle = mRECT.CentreY(), right = mRECT.R - 2 * s;
  // At scale 1 the label ends 24 from the right edge and the L begins at 20, which keeps them 4
  // apart.
  write(face.textSize, face.label,
        {mRECT.L + 2 * s, mRECT.T + 2 * s, mRECT.R - 24 * s, mRECT.B - 2 * s});
  write(face.letterSize, "L", {right - 18 * s, middle - 9 * s, right, middle + 9 * s});
}

}  // namespace zarvine
