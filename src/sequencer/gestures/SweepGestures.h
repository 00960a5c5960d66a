#pragma once

#include <vector>

#include "sequencer/gestures/Gesture.h"

namespace zarvine {

// Gestures of the SELECT and ERASE tools: they take every item or note that the pointer passes.

// Over the keys of the note editor it takes all notes of a key, and hears it.
class SelectSweep : public Gesture {
 public:
  SelectSweep(MidiSeqOverlay& view, const SeqPress& press);
  Next Drag(float x, float y, const IMouseMod& mod) override;
  void Release(float, float, const IMouseMod&) override { mEdit.preview.Release(); }
  void Cancel() override { mEdit.preview.Release(); }

 private:
  void Take(int track, int index);
  void PassKeys(float y);

  enum class Action {
    kUndecided,
    kSelect,
    kDeselect
  } mAction = Action::kUndecided;  // by the first
  float mLastX, mLastY;
  int mKey = -1;  // that the pointer is on, -1 none
};

class EraseSweep : public Gesture {
 public:
  EraseSweep(MidiSeqOverlay& view, const SeqPress& press);
  Next Drag(float x, float y, const IMouseMod& mod) override;

 private:
  float mLastX, mLastY;
};

}  // namespace zarvine
