#pragma once

namespace zarvine {

class Zarvine;

// What of an oscillator's block can be copied to another one.
struct BlockPart {
  enum Kind {
    kNothing = -1,
    kOscillator,  // its main settings, with the wave or sample
    kFilter,
    kLfos,
    kArp,
    kNoteMask,
    kShape,  // a drawn wave, that of the oscillator or of an LFO
    kNoteTunings,
    kWholeBlock
  };
  int kind = kNothing;
  int oscillator = -1;
  int lfo = -1;  // for LFOs -1 is all four, for shapes the oscillator's own

  bool operator==(const BlockPart&) const = default;
};

// A click on the button of a part. The first copies it, the next one on a part of its kind pastes
// it there, as one undo step; a second click on what was copied forgets it.
void CopyOrPaste(Zarvine& plugin, const BlockPart& part);

// Whether the next click on this part pastes.
bool TakesPaste(const Zarvine& plugin, const BlockPart& part);

}  // namespace zarvine
