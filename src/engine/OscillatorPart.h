#pragma once

#include <utility>

namespace zarvine {

// What of an oscillator's block can be copied to another one.
struct OscillatorPart {
  enum Kind {
    kNothing = -1,
    kOscillator,  // its main settings, with the wave or sample
    kFilter,
    kLfos,
    kArp,
    kNoteMask,
    kShape,  // a drawn wave, that of the oscillator or of an LFO
    kNoteTunings,
    kWholeOscillator
  };
  int kind = kNothing;
  int oscillator = -1;
  int lfo = -1;  // for LFOs -1 is all four, for shapes the oscillator's own

  bool operator==(const OscillatorPart&) const = default;
  explicit operator bool() const { return kind != kNothing; }

  // Whether the next click on this part pastes what was copied.
  bool Takes(const OscillatorPart& copied) const { return copied.kind == kind && copied != *this; }

  // A click on this part's button. The first copies it, the next one on a part of its kind returns
  // what is to be pasted there; a second click on what was copied forgets it.
  OscillatorPart Click(OscillatorPart& copied) const {
    if (Takes(copied)) return std::exchange(copied, {});
    copied = copied == *this ? OscillatorPart{} : *this;
    return {};
  }
};

}  // namespace zarvine
