#include "ui/kit/CustomCornerResizer.h"

#include <algorithm>

#include "ui/kit/EditorStyles.h"
#include "ui/kit/WindowSnap.h"

namespace zarvine {

namespace {

constexpr float kSide = 30;  // of the triangle

}  // namespace

bool CustomCornerResizer::IsHit(float x, float y) const {
  const float fromRight = mRECT.R - x, fromBottom = mRECT.B - y;
  return !mHide && fromRight >= 0 && fromBottom >= 0 && fromRight + fromBottom <= kSide;
}

void CustomCornerResizer::OnMouseDown(float x, float y, const IMouseMod&) {
  GetUI()->SetMouseCursor(Cursor::ResizeNWSE);
  mPressX = x;
  mPressY = y;
  mWidth = mHeight = 0;
  mPress();
}

void CustomCornerResizer::OnMouseDrag(float x, float y, float, float, const IMouseMod&) {
  mWidth = std::max(float(kLeastWindowWidth), float(GetUI()->Width()) + x - mPressX);
  mHeight = std::max(float(kLeastWindowHeight), float(GetUI()->Height()) + y - mPressY);
  mReadout.showing = true;
  mReadout.targetWidth = mWidth;
  mReadout.targetHeight = mHeight;
  mReadout.SetDirty(false);
}

void CustomCornerResizer::EndDrag() {
  GetUI()->SetMouseCursor();
  mReadout.showing = false;
  mReadout.SetDirty(false);
}

void CustomCornerResizer::OnMouseUp(float, float, const IMouseMod&) {
  EndDrag();
  if (mWidth > 0) mResize(mWidth, mHeight);
  mWidth = mHeight = 0;
}

void CustomCornerResizer::OnTouchCancelled(float, float, const IMouseMod&) {
  EndDrag();
  mWidth = mHeight = 0;
}

void CustomCornerResizer::Draw(IGraphics& g) {
  const float right = mRECT.R, bottom = mRECT.B;
  g.FillTriangle(mMouseIsOver ? IColor{150, 255, 255, 255} : IColor{100, 200, 200, 200}, right,
                 bottom - kSide, right - kSide, bottom, right, bottom);
  g.DrawTriangle(kBlack, right, bottom - kSide, right - kSide, bottom, right, bottom, 2);
}

}  // namespace zarvine
