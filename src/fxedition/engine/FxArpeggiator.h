#pragma once

#include "engine/ArpPattern.h"
#include "engine/KeyList.h"
#include "engine/MidiEventQueue.h"
#include "fxedition/engine/BlockState.h"

namespace fxedition {

// The arpeggiator and step sequencer of one block. While it is on it takes the block's notes and
// plays its own into the queue of the block's voices. A step's pitch doesn't change the key of the
// note: the voice that plays it adds it. Audio thread.
class FxArpeggiator {
 public:
  FxArpeggiator(BlockState& block, zarvine::MidiEventQueue& notesOut)
      : mBlock(block), mQueue(notesOut) {}

  void Clear();  // forgets all notes; what sounds isn't told
  void ProcessMidiMsg(const iplug::IMidiMsg& message);
  // Plays into the next `frames`. `offsets` is what moves its settings.
  void ProcessBlock(int frames, const Offsets& offsets);
  // Shows the block the step that plays at a frame of those.
  void ShowStep(int frame);

  bool IsIdle() const { return mPattern.IsEmpty() && mSounding.IsEmpty(); }
  iplug::Relaxed<int> currentStep = -1;  // for the window; -1 before the first one

 private:
  // What holds until modulation is taken again.
  struct Settings {
    int type, steps;
    double swing;
    double rate;   // steps a second
    double beats;  // that a synced step lasts
  };
  Settings FindSettings(const Offsets& offsets) const;
  void RunByKeys(int frame);
  void RunWithSong(int frame);
  void RunFree(int frame);

  void BeginStep(int step, int frame);
  void PlayStep(int frame);
  void EndGate(double phase, int frame);
  void ReleaseNotes(int frame);
  void StartNote(const zarvine::ArpPattern::Note& note, int frame);
  void EndNote(int key, int frame);
  double StepValue(int lane) const { return mBlock.params[lane + mStep]; }
  bool IsTied() const;

  BlockState& mBlock;
  zarvine::MidiEventQueue& mQueue;
  zarvine::ArpPattern mPattern;
  zarvine::ArpRandom mRandom;
  zarvine::KeyList mSounding;
  Settings mSettings;
  bool mSettingsWanted = true;             // at once
  int mStep = -1;                          // 0..15, -1 before the first one
  std::array<int8_t, kPiece> mSteps = {};  // that play in the frames of the piece
  double mPhase = 0;                       // of the step that runs, in steps
  double mSongStep = -1;                   // that runs, counted from the song's start
  bool mStepWanted = false;                // at once
  bool mAtStart = true;                    // the next step plays the pattern's first note
};

}  // namespace fxedition
