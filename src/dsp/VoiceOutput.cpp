// The last stages of a voice: effects, pan, level, vocoder, and the way out.
#include <algorithm>
#include <cmath>

#include "dsp/Voice.h"
#include "dsp/VoiceExtras.h"
#include "dsp/VoiceSpan.h"

namespace zarvine {

// Turns the stereo image: a quarter of a half circle either way.
void Voice::RunPan(const VoiceSpan& span, VoiceFrames& frames) {
  const VoiceModulation& sum = span.modulation;
  const double pan = state.params[kSlotPan];
  frames.panned = sum.Moves(kSlotPan) || std::abs(pan + sum[kSlotPan]) >= 1e-5 ||
                  (mSmoothedPan > kUnset && std::abs(mSmoothedPan) >= 1e-5);
  if (!frames.panned) return;
  Frames offset;
  sum.Evaluate(kSlotPan, frames.first, frames.count, offset);
  for (int i = 0; i < frames.count; ++i) {
    const double target = pan + offset[i];
    mSmoothedPan = mSmoothedPan <= kUnset ? target : 0.99 * mSmoothedPan + 0.01 * target;
    const double angle = std::clamp(mSmoothedPan, -1.0, 1.0) * 0.7853981633974483;
    if (!(std::abs(angle - mPanAngle) <= 1e-7)) {
      mPanAngle = angle;
      mPanCosine = std::cos(angle);
      mPanSine = std::sin(angle);
    }
    frames.panCosine[i] = mPanCosine;
    frames.panSine[i] = mPanSine;
  }
}

void Voice::RunOutput(const VoiceSpan& span, VoiceFrames& frames, double** outputs) {
  const int first = frames.first, count = frames.count;
  double* const left = frames.sound[0];
  double* const right = frames.sound[1];
  if (state.params.IsOn(kSlotFxOn)) {
    mDistortion.Process(0, left, count);
    mDistortion.Process(1, right, count);
    mCrusher.Process(left, right, count);
  }
  // Nothing that went wrong on the way may reach other oscillators.
  for (int i = 0; i < count; ++i)
    if (!std::isfinite(left[i]) || !std::isfinite(right[i])) left[i] = right[i] = 0;
  if (span.sends)
    for (int c = 0; c < 2; ++c) std::copy_n(frames.sound[c], count, frames.forOthers[c]);

  RunPan(span, frames);
  for (int i = 0; i < count; ++i) {
    double l = left[i], r = right[i];
    if (state.dcBlocker) {
      l = mDcBlockers[0].Process(l);
      r = mDcBlockers[1].Process(r);
    }
    const double gain = frames.level[i] * frames.volume[i];
    const double cosine = frames.panned ? frames.panCosine[i] : 1;
    const double sine = frames.panned ? frames.panSine[i] : 0;
    left[i] = (l * cosine - r * sine) * gain;
    right[i] = (l * sine + r * cosine) * gain;
  }
  if (span.vocoder)
    mExtras.carrier.Process(left, right, first, count, state.vocoderEnvelopes, state.sampleRate,
                            state.params[kSlotVocSibilance], state.sidechainLeft,
                            state.sidechainRight);

  for (int i = 0; i < count; ++i) {
    outputs[0][first + i] += left[i];
    outputs[1][first + i] += right[i];
    mOutputEnd.Add(left[i], right[i]);
  }
  mHasSounded |= count > 0;
  if (state.monoMix) {
    const auto add = [&](double* lane) {
      for (int i = 0; i < count; ++i) lane[first + i] += (left[i] + right[i]) / 2;
    };
    if (span.ownLane >= 0) add(state.monoMix->Write(span.ownLane));
    if (state.arp.on) add(state.monoMix->Write(kSharedLane));
  }
  if (span.sends) WriteSends(span, frames);
}

}  // namespace zarvine
