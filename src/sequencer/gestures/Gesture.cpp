#include "sequencer/gestures/Gesture.h"

#include <cmath>

#include "framework/core/Clock.h"
#include "sequencer/MidiSeqOverlay.h"

namespace zarvine {

Gesture::Gesture(MidiSeqOverlay& view, const SeqPress& press)
    : mView(view), mEdit(view.edit), mPress(press) {}

SeqLayout& Gesture::Layout() const { return mView.Layout(); }
DragFeedback& Gesture::Shown() const { return mView.feedback.drag; }

bool Gesture::IsAway(float x, float y, float distance) const {
  return std::hypot(x - mPress.x, y - mPress.y) >= Layout().ScaleUI(distance);
}

bool Gesture::IsHeld(int milliseconds) const {
  return iplug::Now() - mPress.time >= int64_t(milliseconds) * 1'000'000;
}

bool Gesture::HasBegun(float x, float y) {
  if (!mHasBegun && IsAway(x, y)) {
    mHasBegun = true;
    mIsFree = IsHeld(kHeldToMoveFreely);
  }
  return mHasBegun;
}

float Gesture::Snapped(float beat) const {
  const float grid = mEdit.GridStep();
  return mIsFree ? beat : std::round(beat / grid) * grid;
}

}  // namespace zarvine
