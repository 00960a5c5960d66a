#include "dsp/voice/VoiceDistortion.h"

#include <algorithm>
#include <cmath>
#include <type_traits>

#include "dsp/DspTables.h"
#include "dsp/ReferenceRate.h"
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

void VoiceDistortion::Reset(const SlotValues& params, double newSampleRate) {
  sampleRate = newSampleRate;
  driveKnob = params[kSlotFxDrive];
  biasKnob = params[kSlotFxBias];
  toneKnob = params[kSlotFxTone];
  mixKnob = params[kSlotFxMix];
  tone[0] = tone[1] = 0;
  wait = 0;
  gain = bias = mix = toneCoefficient = {};
}

void VoiceDistortion::Run(const SlotValues& params, const VoiceSpan& span, VoiceFrames& frames) {
  const int channels = frames.stereo ? 2 : 1;
  for (int from = 0, to; from < frames.count; from = to) {
    if (wait == 0) Update(params, span.modulation, frames.first + from);
    to = std::min(frames.count, from + wait);
    wait -= to - from;
    double* const sound[] = {frames.sound[0] + from, frames.sound[1] + from};
    Process(sound, channels, to - from);
  }
}

void VoiceDistortion::Update(const SlotValues& params, const VoiceModulation& modulation,
                             int frame) {
  wait = kStepFrames;
  driveKnob += (params[kSlotFxDrive] - driveKnob) * kFollow;
  biasKnob += (params[kSlotFxBias] - biasKnob) * kFollow;
  toneKnob += (params[kSlotFxTone] - toneKnob) * kFollow;
  mixKnob += (params[kSlotFxMix] - mixKnob) * kFollow;
  type = params.Whole(kSlotFxType);
  const auto moved = [&](double knob, int slot, double least) {
    double offset = modulation[slot];
    if (modulation.Moves(slot)) modulation.Evaluate(slot, frame, 1, &offset);
    return std::clamp(knob + offset, least, 1.0);
  };
  MoveTo(moved(driveKnob, kSlotFxDrive, 0), moved(biasKnob, kSlotFxBias, -1),
         moved(toneKnob, kSlotFxTone, 0), moved(mixKnob, kSlotFxMix, 0), kStepFrames);
}

void VoiceDistortion::MoveTo(double drive, double newBias, double newTone, double newMix,
                             int frames, bool jumps) {
  gain.Aim(FastPow10(2 * drive), frames, jumps);  // up to 40 dB
  bias.Aim(newBias, frames, jumps);
  const double part = std::max(0.001, newTone * newTone * newTone);
  toneCoefficient.Aim(PartAtRate(part, sampleRate), frames, jumps);
  mix.Aim(newMix, frames, jumps);
}

void VoiceDistortion::Process(double* const* sound, int channels, int count) {
  const bool heard = mix.value >= 0.001 || mix.step != 0;  // the same in all of a step
  const bool moves = gain.step != 0 || bias.step != 0 || mix.step != 0 || toneCoefficient.step != 0;
  const auto run = [&](double* x, double y, auto moving) {
    const Glide g = gain, b = bias, m = mix, t = toneCoefficient;  // nothing written moves these
    const int shape = type;
    for (int i = 0; i < count; ++i) {
      const int at = moving ? i : 0;
      y += (Shape((x[i] + b.At(at)) * g.At(at), shape) - y) * t.At(at);
      x[i] = (1 - m.At(at)) * x[i] + m.At(at) * y;
    }
    return y;
  };
  for (int c = 0; heard && c < channels; ++c) {
    const double y = moves ? run(sound[c], tone[c], std::true_type())
                           : run(sound[c], tone[c], std::false_type());
    tone[c] = std::isfinite(y) ? y : 0;
  }
  for (Glide* glide : {&gain, &bias, &mix, &toneCoefficient}) glide->Pass(count);
}

}  // namespace zarvine
