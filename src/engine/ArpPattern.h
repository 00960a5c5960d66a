#pragma once

#include <array>
#include <cstddef>
#include <cstdint>

#include "dsp/Slots.h"
#include "dsp/Xorshift.h"

namespace zarvine {

enum ArpType : int {
  kArpUp = 0,
  kArpDown,
  kArpUpDown,
  kArpDownUp,
  kArpFlip,  // from both ends to the middle
  kArpRandom,
  kArpPlayed,       // in the order of the key presses
  kArpPoly,         // all notes at once
  kArpStepTrigger,  // a modulated parameter steps
  kArpUnlocked,     // ... or selects the step
  kArpTypes
};

// The arpeggiator's dice: always the same series from the same start.
struct ArpRandom {
  uint32_t state = 12345;

  double Draw() { return RandomUnit(state); }
};

// The held notes and the order in which an arpeggiator plays them.
class ArpPattern {
 public:
  struct Note {
    int key = 0, velocity = 0;  // velocity 1..127
  };

  // Held notes, in order of arrival; a key counts once.
  void Hold(int key, int velocity);
  void LetGo(int key);
  void Clear();
  bool IsHeld(int key) const;
  bool IsEmpty() const { return mCount == 0; }  // no key is held
  int Count() const { return mCount; }

  // After the held notes changed: `position` stays on its note where it can.
  void Rebuild(int type);
  void ResetPosition(int type);
  void Advance(int type, ArpRandom& random);
  // Takes the place of a pattern with the same notes.
  void FollowPosition(const ArpPattern& other);

  const Note& operator[](int i) const { return mOrder[i]; }
  const Note& Current() const { return mOrder[position]; }

  int position = 0;

 private:
  std::array<Note, kKeys> mHeld, mOrder;
  int mCount = 0;
  int mDirection = 1;
  int mFlipCount = 0;
  bool mFlipFromLow = true;
};

}  // namespace zarvine
