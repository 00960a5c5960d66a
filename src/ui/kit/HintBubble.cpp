/*
 * Waits until the pointer has rested on a control, then fades in a box with its text, and fades it
 * out once the pointer moves on. FollowPointer does this anew on each tick from the stored target,
 * pointer and resting time. The box is kept while it fades, so wanting it and seeing it are
 * separate states.
 */
#include "ui/kit/HintBubble.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "framework/core/Clock.h"

namespace zarvine {

namespace {

constexpr float kStill = 2;  // layout units
constexpr float kFadeStep = 0.1f;
constexpr float kEdge = 5;  // between the box and the window's

}  // namespace

bool IsFarFrom(float x, float y, float fromX, float fromY) {
  return std::fabs(x - fromX) > kStill || std::fabs(y - fromY) > kStill;
}

HintBubble::HintBubble() : IControl({}) {
  mPaintedOnly = true;
  mIgnoreMouse = true;
}

void HintBubble::FollowPointer(HintLookup lookup, const HintLook& look, int64_t delay) {
  IGraphics& graphics = *GetUI();
  float x = 0, y = 0;
  graphics.PointerPosition(x, y);
  const bool moved = IsFarFrom(x, y, mPointerX, mPointerY);
  mPointerX = x;
  mPointerY = y;
  // A derived class can hold its box open here, before the search for a target could end it.
  if (mIsWanted && KeepsBox(x, y)) return Fade();

  HintTarget target = FindHintTarget(graphics, x, y, lookup, {this});
  const bool isBusy =
      graphics.AnyCapture() || graphics.PopupOwner() || graphics.GetMessageBox().IsOpen();
  // The first tick on a target stores it, the next starts the clock, and later ones compare it
  // with the delay. The text belongs to the comparison, so a changed text begins anew as well.
  if (moved || isBusy || !target.control || target != mTarget) {
    mTarget = std::move(target);
    Rest();
  } else if (mRestingSince == 0) {
    mRestingSince = Now();
  } else if (!mIsWanted && !mTarget.text.empty() && Now() - mRestingSince > delay) {
    Show(LayOutHint(graphics, look, mTarget.text, x, y, kEdge, mRECT.B - kEdge), x, y);
  }
  Fade();
}

void HintBubble::Show(const HintBox& box, float x, float y) {
  mBox = box;
  mAnchorX = x;
  mAnchorY = y;
  mIsWanted = true;
  SetDirty(false);
}

void HintBubble::Rest() {
  mIsWanted = false;
  mRestingSince = 0;
}

// Unlike Rest, this drops the box at once, without a fade.
void HintBubble::Clear() {
  Rest();
  mTarget = {};
  if (!mBox.IsEmpty()) SetDirty(false);
  mBox = {};
  mAlpha = 0;
}

// A full fade takes about ten ticks; a redraw is asked for only while the value still changes.
void HintBubble::Fade() {
  const float alpha = std::clamp(mAlpha + (mIsWanted ? kFadeStep : -kFadeStep), 0.0f, 1.0f);
  if (std::exchange(mAlpha, alpha) != alpha) SetDirty(false);
}

void HintBubble::Draw(IGraphics& g) {
  if (IsBoxShown()) DrawHint(g, mBox, mAlpha);
}

}  // namespace zarvine
