#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <vector>

#include "framework/graphics/Types.h"

namespace iplug::igraphics {

class IControl;
class IGraphics;

// Turns what the pointer and the fingers do into calls on controls: capture, double clicks, hover,
// the hidden and locked pointer. A part of IGraphics.
class PointerInput {
 public:
  explicit PointerInput(IGraphics& graphics) : mGraphics(graphics) {}

  void Down(float x, float y, const IMouseMod& mod);
  void Move(float x, float y, const IMouseMod& mod);
  void Up(float x, float y, const IMouseMod& mod);
  void Cancel(float x, float y, const IMouseMod& mod);
  void Leave();
  void Wheel(float x, float y, const IMouseMod& mod, float delta);
  bool Gesture(const IGestureInfo& info);

  // From a press until its release or cancel, one control gets everything of that touch.
  IControl* CapturedBy(int touch) const;
  bool Capture(int touch, IControl* control);  // false: it doesn't take several touches at once
  bool IsCaptured(const IControl* control) const;
  bool AnyCapture() const { return !mPresses.empty(); }
  void ReleaseAll();  // without a call; the rest of these presses reaches nobody
  // Every capturing control gets OnTouchCancelled, except the one that is handling its event.
  void CancelAll();

  void LetGo();  // nothing is held down any more, as far as anybody here will hear

  // The press that made `from` open something moves on to `to`; the control that had it still gets
  // its OnMouseUp.
  void MovePress(const IControl* from, IControl* to);

  void HidePointer(bool hide, bool lock);
  float X() const { return mX; }  // -1, -1 before the first event and outside the window
  float Y() const { return mY; }

 private:
  struct Press {
    int touch;
    IControl* control;
    IControl* opener = nullptr;  // gets an OnMouseUp too
    float x = 0, y = 0;          // where the hand was last; goes on while the pointer is locked
    IMouseMod mod;
  };
  // What the next press is compared with to tell a double click.
  struct Click {
    IControl* control = nullptr;
    bool left = false, right = false;
    int64_t time = 0;
    float x = 0, y = 0;
    float travelled = 0;  // way of the hand until the release
  };

  // One turn of the wheel belongs to one control, though what it scrolls moves others there.
  struct Turn {
    IControl* control = nullptr;
    int64_t time = 0;
    float x = 0, y = 0;
  };

  // Two fingers on a control that wants gestures.
  struct Fingers {
    struct Finger {
      int touch = 0;
      float x = 0, y = 0;
    };
    std::array<Finger, 2> both;
    float startDistance = 1;
  };

  Press* Find(int touch);
  void Hold(int touch, bool down);
  bool BeginPinch(float x, float y, const IMouseMod& mod);  // with a finger that is already there
  bool FollowPinch(float x, float y, int touch);            // false: it isn't one of the two
  IGestureInfo PinchNow(IGestureInfo::State state) const;
  void End(float x, float y, const IMouseMod& mod, bool cancelled);
  bool IsSecondClick(const IControl* control, float x, float y, const IMouseMod& mod) const;
  void SetHovered(IControl* control);
  void Place(float x, float y);

  IGraphics& mGraphics;
  std::vector<Press> mPresses;
  std::vector<Press> mReleased;  // by the handler of the current event
  std::vector<int> mHeld;        // touches that are down, whoever has them
  Click mLastClick;
  Turn mLastTurn;
  IControl* mHovered = nullptr;
  IControl* mPinched = nullptr;  // the control that took the running gesture
  std::optional<Fingers> mFingers;
  int mEventTouch = -1;  // of the event that is being handled
  bool mHidden = false, mLocked = false;
  float mX = -1, mY = -1;  // locked: the place where the pointer stands still
};

}  // namespace iplug::igraphics
