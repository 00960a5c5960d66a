#pragma once

#include <cstdint>

namespace zarvine {

struct OscillatorState;
struct VoiceSpan;

// What the sound of a held note is made of. Where some of it is another one at once, the old sound
// has to fade out over the new one.
class VoiceSwitches {
 public:
  struct Changes {
    bool any = false, filter = false;  // another kind of filter
  };
  // Once per span: what has changed since the last one.
  Changes Follow(const OscillatorState& state, const VoiceSpan& span);
  int Unison() const { return mKnown.unison; }  // of the last span

 private:
  struct Parts {
    int waveform, sample, unison;
    bool mirrored, resampled;
    int filterType, filterStyle, effect;  // effect -1: off
    bool sidechainFm, sidechainAm, vocoder;
    unsigned modulators = 0;  // four bits for each oscillator: how it is heard in this one
    int sourceLane = -1;      // where, while there are any or "OSC n" moves something
    bool operator==(const Parts&) const = default;
  };
  static Parts Find(const OscillatorState& state, const VoiceSpan& span);
  bool KnobsLeap(const OscillatorState& state, const VoiceSpan& span);
  bool LinksLeap(const OscillatorState& state, const VoiceSpan& span);

  Parts mKnown{};
  double mOctave = 0, mFilterEnvelopeAmount = 0, mSibilance = 0;  // as the knobs stood
  uint64_t mLinks = 0;  // see ModulationRoutes::followedLinks
  double mMoved = 0;    // by them altogether, in knob travel
};

}  // namespace zarvine
