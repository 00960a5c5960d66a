#pragma once

#include <vector>

#include "sequencer/gestures/Gesture.h"

namespace zarvine {

// Gestures on the notes of the open item.

// Moves the selected notes in time and pitch, or their ends.
class NoteDrag : public Gesture {
 public:
  enum class What { kMove, kLength };
  NoteDrag(MidiSeqOverlay& view, const SeqPress& press, int note, What what);
  bool ScrollsInTime() const override { return true; }
  bool ScrollsTracks() const override { return true; }
  bool OutlivesWheel() const override { return true; }
  Next Drag(float x, float y, const IMouseMod& mod) override;
  void Release(float, float, const IMouseMod&) override { Cancel(); }
  void Cancel() override;

 private:
  void Move(SeqItem& item, float beats, float y);
  void SetLengths(SeqItem& item, float beats);

  struct Entry {
    int index;
    SeqNote before;
  };
  std::vector<Entry> mNotes;
  const What mWhat;
  const int mPressed;   // index
  const SeqNote mNote;  // that was pressed
  const float mBeat, mRow;
  int mHeardPitch;
};

class VelocityDrag : public Gesture {  // on its strip in the toolbar
 public:
  VelocityDrag(MidiSeqOverlay& view, const SeqPress& press);
  Next Drag(float x, float y, const IMouseMod& mod) override;
  void Release(float, float, const IMouseMod&) override { Cancel(); }
  void Cancel() override;
};

// Over the keys: hears them, and selects or deselects all of their notes.
class KeySweep : public Gesture {
 public:
  KeySweep(MidiSeqOverlay& view, const SeqPress& press);
  bool ScrollsTracks() const override { return true; }
  Next Drag(float x, float y, const IMouseMod& mod) override;
  void Release(float, float, const IMouseMod&) override { mEdit.preview.Release(); }
  void Cancel() override { mEdit.preview.Release(); }

 private:
  void Take(int lowest, int highest);
  void Hear(int pitch);

  bool mDeselects = false;
  int mLast;  // pitch
};

}  // namespace zarvine
