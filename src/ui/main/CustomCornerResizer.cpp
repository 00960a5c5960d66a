#include "ui/main/CustomCornerResizer.h"

#include <algorithm>

#include "ui/kit/DebugOverlay.h"
#include "ui/shell/Editor.h"

namespace zarvine {

namespace {

constexpr float kSide = 30;  // of the triangle
constexpr float kLeastWidth = 400, kLeastHeight = 300, kUsualWidth = 1600, kUsualHeight = 1030;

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
}

void CustomCornerResizer::OnMouseDrag(float x, float y, float, float, const IMouseMod&) {
  mWidth = std::max(kLeastWidth, float(GetUI()->Width()) + x - mPressX);
  mHeight = std::max(kLeastHeight, float(GetUI()->Height()) + y - mPressY);
  DebugOverlay& readout = *EditorOf(*this).sizeReadout;
  readout.showing = true;
  readout.targetWidth = mWidth;
  readout.targetHeight = mHeight;
  readout.SetDirty(false);
}

void CustomCornerResizer::EndDrag() {
  GetUI()->SetMouseCursor();
  DebugOverlay& readout = *EditorOf(*this).sizeReadout;
  readout.showing = false;
  readout.SetDirty(false);
}

void CustomCornerResizer::OnMouseUp(float, float, const IMouseMod&) {
  EndDrag();
  if (mWidth > 0) EditorOf(*this).ResizeWindow(mWidth, mHeight);
  mWidth = mHeight = 0;
}

void CustomCornerResizer::OnTouchCancelled(float, float, const IMouseMod&) {
  EndDrag();
  mWidth = mHeight = 0;
}

void CustomCornerResizer::OnMouseDblClick(float, float, const IMouseMod&) {
  EditorOf(*this).ResizeWindow(kUsualWidth, kUsualHeight);
}

void CustomCornerResizer::Draw(IGraphics& g) {
  const float right = mRECT.R, bottom = mRECT.B;
  g.FillTriangle(mMouseIsOver ? IColor{150, 255, 255, 255} : IColor{100, 200, 200, 200}, right,
                 bottom - kSide, right - kSide, bottom, right, bottom);
  g.DrawTriangle(IColor::Opaque(0, 0, 0), right, bottom - kSide, right - kSide, bottom, right,
                 bottom, 2);
}

}  // namespace zarvine
