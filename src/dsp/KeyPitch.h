#pragma once

namespace zarvine {

struct OscillatorState;

// The nearest key whose pitch class (bit 0: C) is in the mask, the higher one of two. Empty and
// full masks accept every key.
int SnapToMidiMap(int key, int mask);

// The key that an oscillator really plays for `key`, by its scale and its MIDI map.
int SnapKey(const OscillatorState& state, int key);

int PitchClass(int key);  // 0..11, also for negative keys

// "Tune", "Fine", "Octave" and the tuning of the key's pitch class, in semitones.
double TuningOffset(const OscillatorState& state, int key);

// 69 is A4, at the instrument's tuning.
double SemitonesToHz(const OscillatorState& state, double semitones);

}  // namespace zarvine
