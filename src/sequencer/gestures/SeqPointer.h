#pragma once

#include <cstdint>

#include "sequencer/gestures/AutoScroll.h"
#include "sequencer/gestures/Gesture.h"

namespace zarvine {

// All that the pointer does in the arrangement's window. A press starts a gesture, which gets all
// that follows; each gesture is one step of the history.
class SeqPointer {
 public:
  explicit SeqPointer(MidiSeqOverlay& view);

  void Press(float x, float y, const IMouseMod& mod);
  void Drag(float x, float y, const IMouseMod& mod);
  void Release(float x, float y, const IMouseMod& mod);
  void Cancel();  // there will be no release: keeps what was edited
  void Wheel(float x, float y, const IMouseMod& mod, float notches);
  void Hover(float x, float y);
  void Idle();

 private:
  // What can be clicked twice.
  struct Thing {
    enum Kind { kNone, kNote, kCurve, kPoint, kItem, kLevel, kTrack } kind = kNone;
    int track = -1, lane = -1, index = -1;
    bool operator==(const Thing&) const = default;
  };
  Thing ThingAt(float x, float y) const;
  bool IsSecondClick(const Thing& thing, const SeqPress& press) const;
  bool ClickTwice(const Thing& thing);  // false: it is an ordinary press
  void TakeOver(Gesture::Next next);
  void PressImportDialog(float x, float y);
  void Flash(float x, float y);

  MidiSeqOverlay& mView;
  ArrangementEditor& mEdit;
  AutoScroll mAutoScroll;
  SeqPress mPress;    // the last one
  Thing mThing;       // that it hit
  SeqPress mPointer;  // where it is now
  bool mIsDown = false;
  int64_t mFlashEnd = 0;
  int mWheelTrack = -1;  // whose level was turned last
  int64_t mLastWheel = 0;
};

}  // namespace zarvine
