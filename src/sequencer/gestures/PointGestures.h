#pragma once

#include "sequencer/gestures/Gesture.h"
#include "sequencer/view/SeqFeedback.h"
#include "songedit/PointEdits.h"

namespace zarvine {

// Gestures on the curves of automation lanes.

// An empty place: a tap adds a point to the curve, held it draws a frame, moved it pans.
class AutomationTap : public Gesture {
 public:
  AutomationTap(MidiSeqOverlay& view, const SeqPress& press, int track, int lane);
  Next Drag(float x, float y, const IMouseMod& mod) override;
  Next Idle() override;
  void Release(float x, float y, const IMouseMod& mod) override;

 private:
  const int mTrack, mLane;
  float mBeat;
};

// A frame that selects the active lane's points.
class PointMarquee : public Gesture {
 public:
  PointMarquee(MidiSeqOverlay& view, const SeqPress& press, int track, int lane);
  bool ScrollsInTime() const override { return true; }
  bool ScrollsTracks() const override { return true; }
  Next Drag(float x, float y, const IMouseMod& mod) override;

 private:
  const float mBeat, mRow;
  std::set<int> mPoints;  // that were selected before
};

class PointMove : public Gesture {
 public:
  PointMove(MidiSeqOverlay& view, const SeqPress& press, PointRef point);
  bool OutlivesWheel() const override { return true; }
  Next Drag(float x, float y, const IMouseMod& mod) override;
  void Release(float, float, const IMouseMod&) override { Cancel(); }
  void Cancel() override;

 private:
  const PointRef mPoint;
  const PointDrag mDrag;
  const AutomationPoint mBefore;
  const float mBeat, mRow;
};

// Bends the stretch after a point.
class CurveBend : public Gesture {
 public:
  CurveBend(MidiSeqOverlay& view, const SeqPress& press, PointRef point);
  bool OutlivesWheel() const override { return true; }
  Next Drag(float x, float y, const IMouseMod& mod) override;
  void Release(float, float, const IMouseMod&) override { mEdit.Edited(); }
  void Cancel() override { mEdit.Edited(); }

 private:
  const PointRef mPoint;
  const float mBefore;
};

// Draws the curve freely.
class CurveDrawing : public Gesture {
 public:
  CurveDrawing(MidiSeqOverlay& view, const SeqPress& press);
  Next Drag(float x, float y, const IMouseMod& mod) override;
  void Release(float, float, const IMouseMod&) override { mEdit.Edited(); }
  void Cancel() override { mEdit.Edited(); }

 private:
  LaneStroke mStroke;
};

}  // namespace zarvine
