#include "framework/x11/X11PointerLock.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace iplug::igraphics {

namespace {

// Pixels that the real pointer may leave its home. No hand moves a mouse by half of that from one
// report to the next.
constexpr float kReach = 200;
constexpr int kLateReports = 20;  // more can't be from before a warp

float Distance(PixelPoint a, PixelPoint b) { return std::hypot(a.x - b.x, a.y - b.y); }

// Inside the range by kReach, or in its middle when it is too short.
float KeepAway(float place, int from, int to) {
  const float reach = std::min(kReach, float(to - from) / 2);
  return std::clamp(place, float(from) + reach, float(to) - reach);
}

}  // namespace

void X11PointerLock::Begin(PixelPoint place, const PixelRect& visible) {
  if (mIsOn) return;
  mIsOn = true;
  mPlace = mReached = mLast = place;
  mHome = {KeepAway(place.x, visible.left, visible.right),
           KeepAway(place.y, visible.top, visible.bottom)};
  mIsWarping = mHasJustWarped = mIsAbsolute = false;
  // The grab keeps the pointer invisible outside the window too. That of the pressed button would
  // show the cursors of other windows there.
  const auto grab = xcb_grab_pointer(
      mX->Xcb(), 0, mWindow,
      XCB_EVENT_MASK_BUTTON_PRESS | XCB_EVENT_MASK_BUTTON_RELEASE | XCB_EVENT_MASK_POINTER_MOTION,
      XCB_GRAB_MODE_ASYNC, XCB_GRAB_MODE_ASYNC, XCB_NONE, mX->EmptyCursor(), XCB_CURRENT_TIME);
  xcb_discard_reply(mX->Xcb(), grab.sequence);
  if (Distance(place, mHome) > 0) Warp(mHome);
  xcb_flush(mX->Xcb());
}

void X11PointerLock::End() {
  if (!mIsOn) return;
  mIsOn = false;
  if (!mIsAbsolute) Warp(mPlace);
  xcb_ungrab_pointer(mX->Xcb(), XCB_CURRENT_TIME);
  xcb_flush(mX->Xcb());
}

void X11PointerLock::Warp(PixelPoint to) {
  mIsWarping = true;
  mWarpedTo = to;
  mBeforeWarp = mLast;
  mLateReports = 0;
  xcb_warp_pointer(mX->Xcb(), XCB_NONE, mWindow, 0, 0, 0, 0, int16_t(std::lround(to.x)),
                   int16_t(std::lround(to.y)));
}

bool X11PointerLock::Follow(PixelPoint reported, PixelPoint& reached) {
  if (mIsWarping && Distance(reported, mWarpedTo) <= Distance(reported, mLast)) {
    mIsWarping = false;
    mHasJustWarped = true;
    mLast = mWarpedTo;
  } else if (mIsWarping && ++mLateReports > kLateReports) {
    mIsWarping = false;
    mIsAbsolute = true;
  } else if (std::exchange(mHasJustWarped, false) &&
             Distance(reported, mBeforeWarp) < Distance(reported, mWarpedTo)) {
    mIsAbsolute = true;
    mLast = mBeforeWarp;
  }
  const PixelPoint way{reported.x - mLast.x, reported.y - mLast.y};
  mLast = reported;
  if (!mIsOn) {
    reached = reported;
    return !mIsWarping;
  }
  mReached = {mReached.x + way.x, mReached.y + way.y};
  reached = mReached;
  if (!mIsWarping && !mIsAbsolute && Distance(reported, mHome) > kReach / 2) Warp(mHome);
  return true;
}

}  // namespace iplug::igraphics
