#pragma once

#include <cstdint>

#include "dsp/EnvelopeGenerator.h"
#include "dsp/LfoShapes.h"
#include "fxedition/engine/FxParamLayout.h"

namespace fxedition {

// What the user sets of an LFO.
struct FxLfoSettings {
  double rate = 1;  // Hz, 0.1..100
  double gain = 0;
  bool sync = false, retrig = false;
  bool hold = false;  // one cycle, then stay
  int wave = zarvine::kLfoSine;
  double startPhase = 0;  // cycles
  double envAmount = 0;   // stays 0 in the LFOs of a block
  double sustain = 1;
  double attackMs = 1, decayMs = 100, releaseMs = 300;
};

// One LFO: a shape at a free or synced rate, faded by an envelope of its own. A block has four that
// run on, and each voice four more that can start with its note. Per note: Retrigger. Per block:
// Prepare, then Tick. Audio thread.
struct FxLfo : FxLfoSettings {
  // The value of an LfoField, as SlotValues keeps it.
  void SetField(int field, double value);

  // Modulation in travel of the knob, by LfoField; the switches have none.
  double offsets[kLfoFields] = {};

  double phase = 0;  // cycles, 0 <= phase < 1
  int cycle = 0;     // numbers the random values
  double output = 0;
  zarvine::EnvelopeGenerator envelope{"lfo"};

  // Restarts the envelope, and the cycle where the settings or `force` ask for it; otherwise it
  // goes on from `newPhase`, which is that of the block's LFO.
  void Retrigger(bool force, double newPhase, int key);
  void Prepare(double sampleRate, double tempo);
  // Moves on by `frames` at once. `customTable` is CustomShape::AudioTable.
  double Tick(const double* customTable, int frames = 1);
  double EnvelopeGain(int frames);  // moves only the envelope on

 private:
  void Advance(int frames);
  double WaveValue(double at, const double* customTable) const;
  double Offset(int field, double value) const;

  double mStep = 0;  // cycles a frame
  bool mHoldReached = false;
  double mLastValue = 0;  // of the wave
  uint32_t mRandom = 1;
};

}  // namespace fxedition
