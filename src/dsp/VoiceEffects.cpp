#include "dsp/VoiceEffects.h"

#include <algorithm>
#include <cmath>

#include "dsp/DspTables.h"
#include "dsp/OscillatorState.h"
#include "dsp/VoiceModulation.h"
#include "dsp/Xorshift.h"

namespace zarvine {

namespace {

double Tanh(double v) {
  if (v < -3) return -1;
  if (v > 3) return 1;
  return v * (v * v + 27) / (9 * v * v + 27);
}

double Shape(double v, int type) {
  switch (type) {
    case 0:
      return Tanh(v);
    case 1:
      return Tanh(v / 2);
    case 2:
      return std::clamp(v, -1.0, 1.0);
    case 3:
      return std::sin(v);  // folds back
    default:
      return v;
  }
}

}  // namespace

void VoiceDistortion::Reset(const OscillatorState& state) {
  driveKnob = state.params[kSlotFxDrive];
  biasKnob = state.params[kSlotFxBias];
  toneKnob = state.params[kSlotFxTone];
  mixKnob = state.params[kSlotFxMix];
  tone[0] = tone[1] = 0;
}

void VoiceDistortion::Update(const OscillatorState& state, const VoiceModulation& modulation) {
  driveKnob += (state.params[kSlotFxDrive] - driveKnob) * 0.1;
  biasKnob += (state.params[kSlotFxBias] - biasKnob) * 0.1;
  toneKnob += (state.params[kSlotFxTone] - toneKnob) * 0.1;
  mixKnob += (state.params[kSlotFxMix] - mixKnob) * 0.1;
  type = state.params.Whole(kSlotFxType);
  bias = std::clamp(biasKnob + modulation[kSlotFxBias], -1.0, 1.0);
  mix = std::clamp(mixKnob + modulation[kSlotFxMix], 0.0, 1.0);
  if (mix < 0.001) return;
  const double drive = std::clamp(driveKnob + modulation[kSlotFxDrive], 0.0, 1.0);
  const double toneValue = std::clamp(toneKnob + modulation[kSlotFxTone], 0.0, 1.0);
  gain = FastPow10(2 * drive);  // up to 40 dB
  toneCoefficient = std::max(0.001, toneValue * toneValue * toneValue);
}

void VoiceDistortion::Process(int channel, double* sound, int count) {
  if (mix < 0.001) return;
  double y = tone[channel];
  for (int i = 0; i < count; ++i) {
    y += (Shape((sound[i] + bias) * gain, type) - y) * toneCoefficient;
    sound[i] = (1 - mix) * sound[i] + mix * y;
  }
  tone[channel] = std::isfinite(y) ? y : 0;
}

void VoiceCrusher::Update(const OscillatorState& state, const VoiceModulation& modulation,
                          double sampleRate) {
  const BlockValues& params = state.params;
  const auto moved = [&](int slot) {
    return std::abs(modulation[slot]) > 0.001 ? modulation[slot] : 0;
  };
  amount = std::clamp(params[kSlotCrushMix] + 100 * moved(kSlotCrushMix), 0.0, 100.0) / 100;
  const double cutoff =
      std::clamp(params[kSlotAntiAlias] * FastExp2(5 * moved(kSlotAntiAlias)), 20.0, 22000.0);
  const double step = 1 / sampleRate;
  smoothing = cutoff < 19000 ? step / (1 / (6.2831853 * cutoff) + step) : 0;
  rate = std::max(1.0, params[kSlotRateReduction] + 50 * modulation[kSlotRateReduction]);
  jitter = std::clamp(params[kSlotJitter] + 0.5 * modulation[kSlotJitter], 0.0, 1.0);
  const double bits = std::clamp(params[kSlotBitDepth] + 16 * modulation[kSlotBitDepth], 1.0, 32.0);
  levels = bits < 31.9 ? std::max(1.0, FastExp2(bits - 1)) : 0;
}

void VoiceCrusher::Process(double* left, double* right, int count) {
  if (amount <= 1e-4) return;
  double* const sound[2] = {left, right};
  for (int i = 0; i < count; ++i) {
    double crushed[2] = {left[i], right[i]};
    if (smoothing > 0)
      for (int c = 0; c < 2; ++c) crushed[c] = lowPass[c] += (crushed[c] - lowPass[c]) * smoothing;
    if (rate > 1.001) {
      holdCount += 1;
      const double threshold =
          jitter > 0.001 ? std::max(1.0, (RandomUnit(random) * 2 - 1) * jitter * rate + rate)
                         : rate;
      if (holdCount + 1 >= threshold) {
        holdCount = 0;
        held[0] = crushed[0];
        held[1] = crushed[1];
      }
      crushed[0] = held[0];
      crushed[1] = held[1];
    }
    for (int c = 0; c < 2; ++c) {
      if (levels > 1) crushed[c] = std::round(crushed[c] * levels) / levels;
      sound[c][i] = amount * crushed[c] + (1 - amount) * sound[c][i];
    }
  }
  if (!std::isfinite(lowPass[0] + lowPass[1] + held[0] + held[1])) Reset();
}

}  // namespace zarvine
