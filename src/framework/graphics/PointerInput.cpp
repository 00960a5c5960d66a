#include "framework/graphics/PointerInput.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>

#include "framework/core/Clock.h"
#include "framework/graphics/IGraphics.h"

namespace iplug::igraphics {

namespace {

constexpr int64_t kNsPerMs = 1'000'000;
constexpr float kDoubleClickReach = 12;  // layout units
constexpr int64_t kTurnPause = 300 * kNsPerMs;

// Names the touch whose event is being handled.
class EventScope {
 public:
  EventScope(int& current, int touch) : mCurrent(current) { mCurrent = touch; }
  ~EventScope() { mCurrent = -1; }

 private:
  int& mCurrent;
};

}  // namespace

void PointerInput::Down(float x, float y, const IMouseMod& mod) {
  const EventScope scope(mEventTouch, mod.touch);
  mReleased.clear();
  mLastTurn = {};
  Place(x, y);
  Hold(mod.touch, true);
  if (Find(mod.touch)) return;  // a second button during a press changes nothing
  if (BeginPinch(x, y, mod)) return;
  IControl* control = mGraphics.GetMouseControl(x, y, true, mod.touch);
  if (!control) {
    mLastClick = {};
    return;
  }
  Press& press = *Find(mod.touch);
  press.x = x;
  press.y = y;
  press.mod = mod;

  const bool second = IsSecondClick(control, x, y, mod);
  mLastClick = {};
  if (second) {
    control->OnMouseDblClick(x, y, mod);
  } else {
    if (mod.touch == 0) mLastClick = {control, mod.L, mod.R, Now(), x, y};
    control->OnMouseDown(x, y, mod);
  }

  // A box that it opened took the press away, and with it the release.
  const auto isThis = [&](const Press& other) { return other.touch == mod.touch; };
  if (Find(mod.touch) || std::any_of(mReleased.begin(), mReleased.end(), isThis)) return;
  control->OnTouchCancelled(x, y, mod);
  Hold(mod.touch, false);
}

void PointerInput::Move(float x, float y, const IMouseMod& mod) {
  const EventScope scope(mEventTouch, mod.touch);
  Place(x, y);
  if (FollowPinch(x, y, mod.touch)) {
    Gesture(PinchNow(IGestureInfo::State::InProgress));
  } else if (Press* press = Find(mod.touch)) {
    const float dX = x - press->x, dY = y - press->y;
    press->x = x;
    press->y = y;
    if (mod.touch == 0) mLastClick.travelled += std::hypot(dX, dY);
    const bool still = mod.touch == 0 && mLocked;
    press->control->OnMouseDrag(still ? mX : x, still ? mY : y, dX, dY, mod);
  } else if (mod.touch == 0 && !mod.L && !mod.R) {
    IControl* control = mGraphics.GetMouseControl(mX, mY);
    SetHovered(control);
    if (control) control->OnMouseOver(mX, mY, mod);
  }
}

void PointerInput::Leave() {
  SetHovered(nullptr);
  if (mPresses.empty()) mX = mY = -1;
}

void PointerInput::Up(float x, float y, const IMouseMod& mod) { End(x, y, mod, false); }
void PointerInput::Cancel(float x, float y, const IMouseMod& mod) { End(x, y, mod, true); }

void PointerInput::End(float x, float y, const IMouseMod& mod, bool cancelled) {
  const EventScope scope(mEventTouch, mod.touch);
  const bool still = mod.touch == 0 && mLocked;
  Place(x, y);
  if (FollowPinch(x, y, mod.touch)) {
    using State = IGestureInfo::State;
    Gesture(PinchNow(cancelled ? State::Cancelled : State::Ended));
    mFingers.reset();  // the other finger has no press any more
  }
  const Press* found = Find(mod.touch);
  const bool otherButton =
      found && (mod.L || mod.R) && (found->mod.L != mod.L || found->mod.R != mod.R);
  if (otherButton && !cancelled) return;
  if (!found) return Hold(mod.touch, false);
  const Press press = *found;
  std::erase_if(mPresses, [&](const Press& p) { return p.touch == mod.touch; });
  for (IControl* control : {press.control, press.opener}) {
    if (!control) continue;
    if (cancelled) {
      control->OnTouchCancelled(still ? mX : x, still ? mY : y, mod);
    } else {
      control->OnMouseUp(still ? mX : x, still ? mY : y, mod);
    }
  }
  if (mod.touch == 0 && !mGraphics.Bounds().Contains(mX, mY)) SetHovered(nullptr);
  Hold(mod.touch, false);
}

void PointerInput::LetGo() {
  while (!mHeld.empty()) Hold(mHeld.back(), false);
}

void PointerInput::Hold(int touch, bool down) {
  const bool wasHeld = !mHeld.empty();
  std::erase(mHeld, touch);
  if (down) mHeld.push_back(touch);
  PluginBase* plugin = mGraphics.GetDelegate();
  if (!plugin || wasHeld == !mHeld.empty()) return;
  down ? plugin->OnPressBegins() : plugin->OnPressEnds();
}

void PointerInput::Wheel(float x, float y, const IMouseMod& mod, float delta) {
  const EventScope scope(mEventTouch, mod.touch);
  Place(x, y);
  const bool goesOn = mLastTurn.control && !mLastTurn.control->IsHidden() &&
                      Now() - mLastTurn.time < kTurnPause &&
                      std::hypot(x - mLastTurn.x, y - mLastTurn.y) <= kDoubleClickReach;
  IControl* control =
      goesOn ? mLastTurn.control : mGraphics.GetMouseControl(x, y, false, mod.touch);
  mLastTurn = {control, Now(), x, y};
  if (control) control->OnMouseWheel(x, y, mod, delta);
}

bool PointerInput::Gesture(const IGestureInfo& info) {
  if (info.state == IGestureInfo::State::Began)
    mPinched = mGraphics.GestureControlAt(info.x, info.y);
  IControl* control = mPinched;
  if (info.state == IGestureInfo::State::Ended || info.state == IGestureInfo::State::Cancelled) {
    mPinched = nullptr;
  }
  return control && control->OnGesture(info);
}

// A touch screen tells fingers, not gestures. Keys and other controls for several fingers keep
// theirs.
bool PointerInput::BeginPinch(float x, float y, const IMouseMod& mod) {
  if (mod.touch == 0 || mFingers) return false;
  const auto first = std::find_if(mPresses.begin(), mPresses.end(), [&](const Press& press) {
    return press.touch > 0 && !press.control->mWantsMultiTouch && press.control->GetWantsGestures();
  });
  if (first == mPresses.end() || mGraphics.GetMouseControl(x, y) != first->control) return false;
  const Press press = *first;
  mPresses.erase(first);
  press.control->OnTouchCancelled(press.x, press.y, press.mod);
  mFingers = Fingers{.both = {{{press.touch, press.x, press.y}, {mod.touch, x, y}}}};
  mFingers->startDistance = std::max(std::hypot(x - press.x, y - press.y), 1.f);
  Gesture(PinchNow(IGestureInfo::State::Began));
  return true;
}

bool PointerInput::FollowPinch(float x, float y, int touch) {
  if (!mFingers || touch == 0) return false;
  for (Fingers::Finger& finger : mFingers->both) {
    if (finger.touch != touch) continue;
    finger.x = x;
    finger.y = y;
    return true;
  }
  return false;
}

IGestureInfo PointerInput::PinchNow(IGestureInfo::State state) const {
  const auto& [a, b] = mFingers->both;
  const float dX = std::fabs(a.x - b.x), dY = std::fabs(a.y - b.y);
  return {.state = state,
          .x = (a.x + b.x) / 2,
          .y = (a.y + b.y) / 2,
          .scale = std::hypot(dX, dY) / mFingers->startDistance,
          .angle = std::atan2(dY, dX) * 180 / std::numbers::pi_v<float>};
}

IControl* PointerInput::CapturedBy(int touch) const {
  const Press* press = const_cast<PointerInput*>(this)->Find(touch);
  return press ? press->control : nullptr;
}

bool PointerInput::Capture(int touch, IControl* control) {
  if (!control->mWantsMultiTouch && IsCaptured(control)) return false;
  mPresses.push_back({.touch = touch, .control = control, .mod = {}});
  return true;
}

bool PointerInput::IsCaptured(const IControl* control) const {
  return std::any_of(mPresses.begin(), mPresses.end(),
                     [=](const Press& press) { return press.control == control; });
}

void PointerInput::ReleaseAll() {
  mReleased = std::exchange(mPresses, {});
  HidePointer(false, false);
}

void PointerInput::CancelAll() {
  if (mFingers) Gesture(PinchNow(IGestureInfo::State::Cancelled));
  mFingers.reset();
  const std::vector<Press> presses = std::exchange(mPresses, {});
  for (const Press& press : presses) {
    if (press.touch == mEventTouch) continue;
    press.control->OnTouchCancelled(press.x, press.y, press.mod);
    if (press.opener) press.opener->OnTouchCancelled(press.x, press.y, press.mod);
  }
  HidePointer(false, false);
}

void PointerInput::MovePress(const IControl* from, IControl* to) {
  // Many controls let go of the pointer before they open a menu: the press still leads there.
  for (const Press& press : std::exchange(mReleased, {})) {
    if (press.touch == mEventTouch && !Find(press.touch)) mPresses.push_back(press);
  }
  for (Press& press : mPresses) {
    if (press.control != to && (press.control == from || press.touch == mEventTouch)) {
      press.opener = std::exchange(press.control, to);
    }
  }
}

void PointerInput::HidePointer(bool hide, bool lock) {
  if (hide == mHidden || (hide && mEventTouch > 0)) return;  // a finger has no pointer to hide
  mHidden = hide;
  mLocked = hide && lock;
  if (!hide) {
    if (Press* press = Find(0)) {  // the window puts the pointer back
      press->x = mX;
      press->y = mY;
    }
  }
  if (PlatformWindow* window = mGraphics.GetWindow()) window->HidePointer(hide, lock);
}

PointerInput::Press* PointerInput::Find(int touch) {
  for (Press& press : mPresses) {
    if (press.touch == touch) return &press;
  }
  return nullptr;
}

bool PointerInput::IsSecondClick(const IControl* control, float x, float y,
                                 const IMouseMod& mod) const {
  return mod.touch == 0 && !control->mDblAsSingleClick && mLastClick.control == control &&
         mLastClick.left == mod.L && mLastClick.right == mod.R &&
         Now() - mLastClick.time <= control->mDblClickMs * kNsPerMs &&
         std::hypot(x - mLastClick.x, y - mLastClick.y) <= kDoubleClickReach &&
         mLastClick.travelled <= kDoubleClickReach;
}

void PointerInput::SetHovered(IControl* control) {
  if (control == mHovered) return;
  if (IControl* left = std::exchange(mHovered, control)) left->OnMouseOut();
}

void PointerInput::Place(float x, float y) {
  if (mLocked) return;
  mX = x;
  mY = y;
}

}  // namespace iplug::igraphics
