#include "dsp/voice/VoiceDistortion.h"

#include <algorithm>
#include <cmath>

#include "dsp/DspTables.h"
#include "dsp/voice/VoiceSpan.h"

namespace zarvine {

namespace {

constexpr double kFollow = 0.013;  // what knobs go of their way in each step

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

void VoiceDistortion::Reset(const BlockValues& params) {
  driveKnob = params[kSlotFxDrive];
  biasKnob = params[kSlotFxBias];
  toneKnob = params[kSlotFxTone];
  mixKnob = params[kSlotFxMix];
  tone[0] = tone[1] = 0;
  wait = 0;
}

void VoiceDistortion::Run(const BlockValues& params, const VoiceSpan& span, VoiceFrames& frames) {
  const int channels = frames.stereo ? 2 : 1;
  for (int from = 0, to; from < frames.count; from = to) {
    if (wait == 0) Update(params, span.modulation);
    to = std::min(frames.count, from + wait);
    wait -= to - from;
    for (int c = 0; c < channels; ++c) Process(c, frames.sound[c] + from, to - from);
  }
}

void VoiceDistortion::Update(const BlockValues& params, const VoiceModulation& modulation) {
  wait = kStepFrames;
  driveKnob += (params[kSlotFxDrive] - driveKnob) * kFollow;
  biasKnob += (params[kSlotFxBias] - biasKnob) * kFollow;
  toneKnob += (params[kSlotFxTone] - toneKnob) * kFollow;
  mixKnob += (params[kSlotFxMix] - mixKnob) * kFollow;
  type = params.Whole(kSlotFxType);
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

}  // namespace zarvine
