#pragma once

#include <vector>

#include "sequencer/gestures/Gesture.h"

namespace zarvine {

// Gestures that start on empty space, between items or notes.

// In the arrangement: a tap makes an item or offers a clip, held it draws a frame, moved it pans.
class LaneTap : public Gesture {
 public:
  LaneTap(MidiSeqOverlay& view, const SeqPress& press);
  Next Drag(float x, float y, const IMouseMod& mod) override;
  Next Idle() override;
  void Release(float x, float y, const IMouseMod& mod) override;

 private:
  int mTrack = -1;    // -1: a tap does nothing
  const float mBeat;  // where the press was
};

// In the note editor: a tap makes a note.
class GridTap : public Gesture {
 public:
  GridTap(MidiSeqOverlay& view, const SeqPress& press);
  Next Drag(float x, float y, const IMouseMod& mod) override;
  Next Idle() override;
  void Release(float x, float y, const IMouseMod& mod) override;

 private:
  const int mPitch;
  const float mBeat;
};

// A frame that selects the items or notes that it touches. With Shift or Ctrl they are added.
class Marquee : public Gesture {
 public:
  Marquee(MidiSeqOverlay& view, const SeqPress& press);
  bool ScrollsInTime() const override { return true; }
  bool ScrollsTracks() const override { return true; }
  Next Drag(float x, float y, const IMouseMod& mod) override;

 private:
  void SelectItems(SeqRange beats);
  void SelectNotes(SeqRange beats);

  const float mBeat, mRow;  // pixels from the top of all tracks
  std::vector<ItemRef> mItems;
  std::vector<int> mNotes;
};

}  // namespace zarvine
