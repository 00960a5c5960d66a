#pragma once

#include "sequencer/gestures/Gesture.h"

namespace zarvine {

// Gestures on the ruler: the play position, the loop and the regions.

// A tap goes there; moved or held, it draws a loop.
class RulerTap : public Gesture {
 public:
  using Gesture::Gesture;
  Next Drag(float x, float y, const IMouseMod& mod) override;
  Next Idle() override;
  void Release(float x, float y, const IMouseMod& mod) override;
};

class LoopDrag : public Gesture {
 public:
  LoopDrag(MidiSeqOverlay& view, const SeqPress& press);
  bool ScrollsInTime() const override { return true; }
  Next Drag(float x, float y, const IMouseMod& mod) override;
  void Release(float x, float y, const IMouseMod& mod) override;

 private:
  SeqRange RangeTo(float beat) const;

  const float mAnchor;  // beat
  SeqRange mLoop;
};

// In the note editor it moves the cursor too. While the arrangement plays it jumps at the release.
class PlayheadDrag : public Gesture {
 public:
  using Gesture::Gesture;
  Next Drag(float x, float y, const IMouseMod& mod) override;
  void Release(float x, float y, const IMouseMod& mod) override;

 private:
  void MoveTo(float beat);  // from the start of what is shown
};

// A tap plays it; held, its menu opens.
class RegionTap : public Gesture {
 public:
  RegionTap(MidiSeqOverlay& view, const SeqPress& press, int region)
      : Gesture(view, press), mRegion(region) {}
  Next Drag(float x, float y, const IMouseMod& mod) override;
  Next Idle() override;
  void Release(float x, float y, const IMouseMod& mod) override;

 private:
  int mRegion;  // -1: called off
};

}  // namespace zarvine
