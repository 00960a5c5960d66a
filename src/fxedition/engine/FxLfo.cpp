/*
 * Computes a slow modulation wave and fades it by an envelope. Prepare turns rate, tempo and
 * offsets into the step of a frame and the envelope's times, so it has to run before Tick. Tick
 * moves the phase and the envelope on, reads the wave at the shifted phase and scales it.
 * Retrigger starts the envelope anew and decides where the cycle goes on.
 */
#include "fxedition/engine/FxLfo.h"

#include <algorithm>
#include <cmath>

#include "dsp/DspTables.h"
#include "dsp/ShapeTable.h"
#include "dsp/SyncDivisionTable.h"
#include "dsp/Xorshift.h"

namespace fxedition {

namespace {

// Where a held LFO stays: the end of its cycle, yet below 1, since a phase of 1 would wrap to the
// start.
constexpr double kCycleEnd = 0.999999999999999;

}  // namespace

void FxLfo::SetField(int field, double value) {
  switch (field) {
    case kLfoRate:
      rate = value;
      break;
    case kLfoGain:
      gain = value;
      break;
    case kLfoSync:
      sync = value > 0.5;
      break;
    case kLfoRetrigger:
      retrig = value > 0.5;
      break;
    case kLfoWave:
      wave = int(value);
      break;
    case kLfoEnvAmount:
      envAmount = value;
      break;
    case kLfoAttack:
      attackMs = value;
      break;
    case kLfoDecay:
      decayMs = value;
      break;
    case kLfoSustain:
      sustain = value;
      break;
    case kLfoRelease:
      releaseMs = value;
      break;
  }
}

void FxLfo::Retrigger(bool force, double newPhase, int key) {
  if (retrig || force || hold) {
    cycle = 0;
    if (hold && !retrig && zarvine::LfoShapeIsRandom(wave)) {  // each note gets values of its own
      mRandom = zarvine::Xorshift(mRandom ^ uint32_t(key + 1) * 12345);
      // A xorshift generator that holds 0 gives nothing but 0 from then on.
      if (mRandom == 0) mRandom = 1;
      cycle = int(mRandom % 2'000'000);
    }
    phase = mLastValue = 0;
    mHoldReached = false;
  } else {
    phase = newPhase;
  }
  envelope.StartNote();
}

void FxLfo::Prepare(double sampleRate, double tempo) {
  // The rate as travel of its logarithmic knob: 0.1 Hz is 0, 10 Hz is 2/3 and 100 Hz is 1. An
  // offset of 1/3 thus takes 10 Hz to 100 Hz.
  const double knob = std::log(rate / 0.1) / std::log(1000) + offsets[kLfoRate];
  const double hz = sync ? zarvine::UsableTempo(tempo) / 60 / zarvine::SyncDivisionAt(knob).beats
                         : 0.1 * std::pow(1000, std::clamp(knob, 0.0, 1.0));
  mStep = hz / sampleRate;

  envelope.sampleRate = sampleRate;
  const bool moved =
      offsets[kLfoAttack] != 0 || offsets[kLfoDecay] != 0 || offsets[kLfoRelease] != 0;
  const auto set = [&](int kind, double ms, int field) {
    // An offset of 0.1 adds 500 ms. While none of the three is moved, the times are used as they
    // were set.
    if (moved) ms = std::clamp(ms + 5000 * offsets[field], 0.1, 5000.0);
    envelope.SetTimeConstant(kind, ms);
  };
  set(zarvine::kEnvelopeAttack, attackMs, kLfoAttack);
  set(zarvine::kEnvelopeDecay, decayMs, kLfoDecay);
  set(zarvine::kEnvelopeRelease, releaseMs, kLfoRelease);
}

void FxLfo::Advance(int frames) {
  if (hold && mHoldReached) return;
  phase += frames * mStep;
  if (phase < 1) return;
  if (hold) {
    phase = kCycleEnd;
    mHoldReached = true;
    return;
  }
  const double cycles = std::floor(phase);
  phase -= cycles;
  // One call can pass several cycles: 2.3 counts two and leaves 0.3. The mask keeps the count from
  // overflowing or turning negative.
  cycle = (cycle + int(cycles)) & 0x3fffffff;
}

double FxLfo::WaveValue(double at, const double* customTable) const {
  const bool drawn = wave == zarvine::kLfoCustom;
  if (drawn && customTable) return zarvine::ReadShapeTable(customTable, at);
  const int shape = drawn ? int(zarvine::kLfoSine) : wave;
  // Random shapes take their value from the cycle's number and the unshifted phase, so startPhase
  // has no part in them.
  if (!zarvine::IsLfoShape(shape) || zarvine::LfoShapeIsRandom(shape)) {
    return zarvine::LfoShapeValue(shape, cycle, phase);
  }
  return zarvine::ReadLfoTable(zarvine::LfoShapeTables[shape], at);
}

double FxLfo::Offset(int field, double value) const {
  return std::clamp(value + offsets[field], 0.0, 1.0);
}

double FxLfo::EnvelopeGain(int frames) {
  const double level = Offset(kLfoSustain, sustain), amount = Offset(kLfoEnvAmount, envAmount);
  double faded = envelope.lastScaledOutput;
  for (int i = 0; i < frames; ++i) faded = envelope.Process(level);
  // Amount 0 leaves the gain at 1 whatever the envelope does; at 0.5 a closed envelope still lets
  // half through.
  return amount * faded + 1 - amount;
}

double FxLfo::Tick(const double* customTable, int frames) {
  Advance(frames);
  const double at = phase + startPhase;
  double value = WaveValue(at - std::floor(at), customTable);
  // Rounds off jumps, by calls and not by frames: from 0 to 1 it gives 0.9, then 0.99.
  if (zarvine::LfoShapeJumps(wave)) value = 0.9 * value + 0.1 * mLastValue;
  mLastValue = value;
  return output = EnvelopeGain(frames) * Offset(kLfoGain, gain) * value;
}

}  // namespace fxedition
