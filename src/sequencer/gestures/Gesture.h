#pragma once

#include <cstdint>
#include <memory>

#include "songedit/ArrangementEditor.h"
#include "ui/kit/Toolkit.h"

namespace zarvine {

class MidiSeqOverlay;
class SeqLayout;
struct DragFeedback;

// Where and when the pointer went down. Layout units, nanoseconds.
struct SeqPress {
  float x = 0, y = 0;
  IMouseMod mod;
  int64_t time = 0;
};

// How long a press lasts until it means something else, in milliseconds.
constexpr int kHeldOnEmptySpace = 250;  // a frame around things, not a way to move the view
constexpr int kHeldToMoveFreely = 350;  // without the grid
constexpr int kHeldOnButton = 450;

constexpr int kKeyVelocity = 100;  // of the note editor's keys, and of new notes

// One press with all that follows until its release: a pan, a dragged item, a tap that waits to be
// held. Positions are layout units.
//
// Drag and Idle may return the gesture that takes over: a press that moves becomes a pan, one that
// is held a marquee. While the view scrolls below the pointer, Drag is called again; so gestures
// remember beats and rows rather than places on the screen.
class Gesture {
 public:
  using Next = std::unique_ptr<Gesture>;  // null: this one goes on

  Gesture(MidiSeqOverlay& view, const SeqPress& press);
  virtual ~Gesture() = default;

  // Whether the view scrolls while the pointer is near an edge.
  virtual bool ScrollsInTime() const { return false; }
  virtual bool ScrollsTracks() const { return false; }
  virtual bool OutlivesWheel() const { return false; }  // else turning the wheel cancels it

  virtual Next Drag(float /*x*/, float /*y*/, const IMouseMod&) { return nullptr; }
  virtual Next Idle() { return nullptr; }
  virtual void Release(float /*x*/, float /*y*/, const IMouseMod&) {}
  virtual void Cancel() {}  // in place of the release: keeps what was edited, does nothing new

 protected:
  bool IsAway(float x, float y, float distance = 4) const;  // from the press; scaled units
  bool IsHeld(int milliseconds) const;
  bool HasBegun() const { return mHasBegun; }
  bool HasBegun(float x, float y);  // true from the first real movement on
  bool IsFree() const { return mIsFree; }
  float Snapped(float beat) const;  // to the grid, unless the press was held before it moved

  SeqLayout& Layout() const;
  DragFeedback& Shown() const;

  MidiSeqOverlay& mView;
  ArrangementEditor& mEdit;
  const SeqPress mPress;

 private:
  bool mHasBegun = false, mIsFree = false;
};

}  // namespace zarvine
