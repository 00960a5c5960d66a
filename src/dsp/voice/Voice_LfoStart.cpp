// The LFOs of a voice when its note starts.
#include <algorithm>

#include "dsp/voice/Voice.h"

namespace zarvine {

namespace {

// Differs from note to note and from place to place in the song, yet is the same every time the
// song plays.
uint32_t NoteSeed(const Voice& voice, int lfo, uint32_t note) {
  const OscillatorState& state = voice.state;
  uint64_t x = uint64_t(lfo + 1) * 0x165667b19e3779f9u;
  x ^= uint64_t(voice.index + 1) * 0x94d049bb133111ebu;
  x ^= uint64_t(state.index + 1) * 0xc2b2ae3d27d4eb4fu;
  x ^= uint64_t(voice.key + 1) * 0x9e3779b185ebca87u;
  x ^= (uint64_t(std::max(0.0, state.noteBeat) * 1e6 + 0.03) - 0x2e4ab5cd2e6d12fdu) ^
       note * 0x2545f4914f6cdd1du;
  x += 0x9e3779b97f4a7c15u;
  x = (x ^ x >> 30) * 0xbf58476d1ce4e5b9u;
  x = (x ^ x >> 27) * 0x94d049bb133111ebu;
  x ^= x >> 31;
  const uint32_t seed = uint32_t(x) ^ uint32_t(x >> 32);
  return seed ? seed : 1;
}

}  // namespace

void Voice::StartLfos() {
  for (int l = 0; l < kLfos; ++l) {
    const LfoGenerator& shared = state.lfos[l];
    LfoGenerator& lfo = lfos[l];
    lfo.mirror = shared.mirror;
    lfo.perNoteRandom = shared.perNoteRandom;
    lfo.startPhaseMod = state.ComputeModulatedParam(kSlotLfoStartPhase + l);
    lfo.Retrigger(false, shared.phase, NoteSeed(*this, l, ++state.lfoNotes[l]),
                  shared.randomCounter);
    lfo.Tick(state.sampleRate, state.lfoShapes[l].AudioTable(), false);
    const bool perNote = shared.retrigMode != kLfoRetrigOff || shared.hold;
    if (perNote && (state.lfoUsedInside[l] || state.lfoLinkedOutside[l]))
      state.PublishLfoDisplay(l, index, lfo, true);
  }
}

}  // namespace zarvine
