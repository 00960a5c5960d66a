#pragma once

#include <vector>

#include "sequencer/gestures/Gesture.h"

namespace zarvine {

// With the SELECT and ERASE tools: takes every item or note that the pointer passes.

class SelectSweep : public Gesture {
 public:
  SelectSweep(MidiSeqOverlay& view, const SeqPress& press);
  Next Drag(float x, float y, const IMouseMod& mod) override;

 private:
  void Take(int track, int index);

  enum class Action {
    kUndecided,
    kSelect,
    kDeselect
  } mAction = Action::kUndecided;  // by the first
  float mLastX, mLastY;
};

class EraseSweep : public Gesture {
 public:
  EraseSweep(MidiSeqOverlay& view, const SeqPress& press);
  Next Drag(float x, float y, const IMouseMod& mod) override;

 private:
  float mLastX, mLastY;
};

}  // namespace zarvine
