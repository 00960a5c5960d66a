#pragma once

#include "dsp/KeyPitches.h"
#include "engine/KeyList.h"

namespace zarvine {

// "Smart Glide": when a chord follows another, each new note starts at the pitch of the old note it
// most likely came from. Keys that come within 50 ms of each other are one chord.
class ChordGlide {
 public:
  // `joinsChord`: the oscillator glides between chords now. Times count the note clock's frames.
  void NoteOn(int key, int time, double sampleRate, bool joinsChord);
  void NoteOff(int key) { mHeld.Remove(key); }
  void SetChords(const KeyList& previous, const KeyList& next);
  void Clear();

  // Before notes begin: leaves in `notes` where each key of a chord that waits starts. Those that
  // sound already go on as they are: their pitch would jump.
  void FindStarts(KeyPitches& notes, double tuning);

 private:
  KeyList mHeld, mPrevious, mNext;
  int mLastNoteTime = 0;  // of the last one that joined a chord
  bool mPending = false;
};

// Pitch in Hz at which the key sounded last, or should sound.
double KeyPitch(const KeyPitches& notes, int key, double tuning);

// The pitch of the key in the list that is nearest to `key`; -1 for an empty list.
double FindNearestKeyPitch(const KeyPitches& notes, int key, const KeyList& keys, double tuning);

}  // namespace zarvine
