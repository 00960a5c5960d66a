/*
 * Works out which key an oscillator plays under its scale and pitch-class mask, how far that key
 * is detuned, and the frequency of a pitch in semitones.
 */
#include "dsp/KeyPitch.h"

#include <algorithm>
#include <cmath>

#include "dsp/OscillatorState.h"
#include "dsp/ScaleSnap.h"

namespace zarvine {

// The remainder of a negative key is negative: -1 gives -1, and adding 12 makes it 11.
int PitchClass(int key) { return (key % 12 + 12) % 12; }

int SnapToMidiMap(int key, int mask) {
  const auto accepts = [&](int k) { return mask >> PitchClass(k) & 1; };
  if ((mask & 4095) == 0 || accepts(key)) return key;
  // Six steps either way reach all twelve pitch classes.
  for (int distance = 1; distance <= 6; ++distance) {
    if (accepts(key + distance)) return key + distance;
    if (accepts(key - distance)) return std::max(0, key - distance);
  }
  return key;
}

int SnapKey(const OscillatorState& state, int key) {
  const int mask = state.params.Whole(kSlotMidiMap);
  if (state.scale <= 0) return SnapToMidiMap(key, mask);
  const int inScale = SnapKeyToScale(key, state.scaleRoot, state.scale);
  // The map can push the key off the scale again, so the scale has the last word.
  return SnapKeyToScale(SnapToMidiMap(inScale, mask), state.scaleRoot, state.scale);
}

double TuningOffset(const OscillatorState& state, int key) {
  const SlotValues& params = state.params;
  const double offset = params[kSlotFine] / 100 + params[kSlotTune] + 12 * params[kSlotOctave];
  return key < 0 ? offset : offset + params[kSlotNoteTuning + PitchClass(key)];
}

double SemitonesToHz(const OscillatorState& state, double semitones) {
  return std::exp2((semitones - 69) / 12) * state.tuning;
}

}  // namespace zarvine
