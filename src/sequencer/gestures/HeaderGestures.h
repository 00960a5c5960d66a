#pragma once

#include <functional>

#include "sequencer/gestures/Gesture.h"

namespace zarvine {

// Gestures on the tracks' headers.

// On an oscillator's header: a tap selects the track, held it is added to the selection and so are
// the next.
class HeaderTap : public Gesture {
 public:
  HeaderTap(MidiSeqOverlay& view, const SeqPress& press, int track)
      : Gesture(view, press), mTrack(track) {}
  Next Drag(float x, float y, const IMouseMod& mod) override;
  Next Idle() override;
  void Release(float x, float y, const IMouseMod& mod) override;

 private:
  const int mTrack;
  bool mWasHeld = false;
};

class LevelDrag : public Gesture {
 public:
  LevelDrag(MidiSeqOverlay& view, const SeqPress& press, int track);
  Next Drag(float x, float y, const IMouseMod& mod) override;
  void Release(float, float, const IMouseMod&) override { Cancel(); }
  void Cancel() override;

 private:
  const int mTrack;
  float mBefore;
};

// The level of a track, 0..1 as its slider shows it.
void BeginTrackLevel(ArrangementEditor& edit, int track);
void SetTrackLevel(ArrangementEditor& edit, int track, float level);
void EndTrackLevel(ArrangementEditor& edit, int track);
void ResetTrackLevel(ArrangementEditor& edit, int track);

// A button that acts when it is released there, or when it is held.
class ButtonTap : public Gesture {
 public:
  using Action = std::function<void()>;
  ButtonTap(MidiSeqOverlay& view, const SeqPress& press, const IRECT& button, Action tap,
            Action hold = nullptr)
      : Gesture(view, press), mButton(button), mTap(std::move(tap)), mHold(std::move(hold)) {}
  Next Drag(float x, float y, const IMouseMod& mod) override;
  Next Idle() override;
  void Release(float x, float y, const IMouseMod& mod) override;

 private:
  const IRECT mButton;
  const Action mTap, mHold;
  bool mIsOver = false;  // it was held, or the pointer has left
};

}  // namespace zarvine
