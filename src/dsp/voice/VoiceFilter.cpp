#include "dsp/voice/VoiceFilter.h"

#include <algorithm>
#include <cmath>

#include "dsp/DspTables.h"
#include "dsp/voice/VoiceSpan.h"

namespace zarvine {

namespace {

double Smoothstep(double x) {
  x = std::clamp(x, 0.0, 1.0);
  return (3 - 2 * x) * x * x;
}

}  // namespace

void VoiceFilter::StartNote() {
  mEnvelope.StartNote();
  for (MultiModeFilter& form : forms) form.Reset();
  mCutoff.Reset();
  mResonance.Reset();
  mLogCutoff = kNoLog;
  mLogStep = 0;
}

void VoiceFilter::Silence() {
  StartNote();
  mEnvelope.Reset();
}

void VoiceFilter::Prepare(const BlockValues& params, double sampleRate, const VoiceSpan& span) {
  const VoiceModulation& sum = span.modulation;
  constexpr struct {
    int kind, slot;
  } kTimes[] = {{kEnvelopeAttack, kSlotFilterAttack},
                {kEnvelopeDecay, kSlotFilterDecay},
                {kEnvelopeRelease, kSlotFilterRelease}};
  bool moves = false;
  for (const auto& time : kTimes) moves |= sum.Worth(time.slot) != 0;
  mSampleRate = mEnvelope.sampleRate = sampleRate;
  for (const auto& time : kTimes) {
    const double ms = params[time.slot];
    mEnvelope.SetTimeConstant(
        time.kind,
        moves ? NormalizedToEnvelopeTime(EnvelopeTimeToNormalized(ms) + sum[time.slot]) : ms);
  }
}

// How fast a "90DEG" cutoff may follow its target without being heard as clicks: slowly after
// large or sudden moves and at low cutoffs.
double VoiceFilter::SteepCutoffCoefficient(double target, bool complexSound) {
  const double logTarget = std::log(target);
  const double step = logTarget - mLogCutoff;
  const double turn = std::abs(step - mLogStep);
  mLogCutoff = logTarget;
  mLogStep = step;
  const double now = std::max(1.0, mCutoff.value);
  const double distance = std::abs(logTarget - std::log(now));
  const double motion = std::max({Smoothstep((turn - 1.0 / 4096) / (63.0 / 4096)),
                                  Smoothstep((std::abs(step) - 1.0 / 64) / 0.484375),
                                  Smoothstep((distance - 1.0 / 64) / 0.484375)});
  const double low = 1 - Smoothstep((0.5 * std::log(now * target) - std::log(80.0)) /
                                    (std::log(2500.0) - std::log(80.0)));
  const double seconds = complexSound ? (0.00125 * low + 0.0018) * motion + 0.00055 * low + 0.0002
                                      : 0.0013 * motion + 0.0002;
  return 1 - std::exp(-1 / (seconds * mSampleRate));
}

// The cutoff of each frame before it is smoothed, in Hz.
ZARVINE_BOTH void VoiceFilter::FindCutoff(const BlockValues& params, const ControlLanes& lanes,
                                          const VoiceSpan& span, const VoiceFrames& frames,
                                          double* hz) {
  const VoiceModulation& sum = span.modulation;
  const int first = frames.first, count = frames.count;
  std::copy_n(lanes.cutoff + first, count, hz);

  Frames offset;
  if (sum.Moves(kSlotCutoff)) {
    sum.Evaluate(kSlotCutoff, first, count, offset);
    for (int i = 0; i < count; ++i)
      hz[i] *= FastExp2(std::abs(offset[i]) > 0.001 ? 4 * offset[i] : 0);
  } else if (sum.Worth(kSlotCutoff) != 0) {
    const double factor = FastExp2(4 * sum[kSlotCutoff]);
    for (int i = 0; i < count; ++i) hz[i] *= factor;
  }

  const double octaves = (span.pitch - 60) / 12;
  if (sum.Moves(kSlotFilterKeyTrack)) {
    sum.Evaluate(kSlotFilterKeyTrack, first, count, offset);
    for (int i = 0; i < count; ++i)
      hz[i] *= FastExp2(octaves * std::clamp(params[kSlotFilterKeyTrack] + offset[i], 0.0, 1.0));
  } else {
    const double track =
        std::clamp(params[kSlotFilterKeyTrack] + sum[kSlotFilterKeyTrack], 0.0, 1.0);
    const double factor = track > 0.001 ? FastExp2(octaves * track) : 1;
    for (int i = 0; i < count; ++i) hz[i] *= factor;
  }

  Frames sustain, envelope;
  sum.Evaluate(kSlotFilterSustain, first, count, sustain);
  for (int i = 0; i < count; ++i)
    sustain[i] = std::clamp(
        params[kSlotFilterSustain] + 0.5 * (std::abs(sustain[i]) > 0.001 ? sustain[i] : 0), 0.0,
        1.0);
  mEnvelope.Render(sustain, envelope, count);
  if (sum.Moves(kSlotFilterEnvAmount) ||
      std::abs(params[kSlotFilterEnvAmount] + sum[kSlotFilterEnvAmount]) > 0.001) {
    sum.Evaluate(kSlotFilterEnvAmount, first, count, offset);
    for (int i = 0; i < count; ++i)
      hz[i] *= FastExp2(10 * (params[kSlotFilterEnvAmount] + offset[i]) * envelope[i]);
  }

  if (sum.Moves(kSlotFilterVelocity) ||
      params[kSlotFilterVelocity] + sum[kSlotFilterVelocity] > 0.001) {
    sum.Evaluate(kSlotFilterVelocity, first, count, offset);
    for (int i = 0; i < count; ++i)
      hz[i] *= 1 - (1 - frames.velocity[i]) *
                       std::clamp(params[kSlotFilterVelocity] + offset[i], 0.0, 1.0);
  }
}

ZARVINE_BOTH void VoiceFilter::RunControls(const BlockValues& params, const ControlLanes& lanes,
                                           const VoiceSpan& span, VoiceFrames& frames) {
  frames.steepSine = false;
  if (span.filterType == kFilterOff) return;
  const int count = frames.count;
  double* const hz = frames.cutoff;
  double* const resonance = frames.resonance;
  FindCutoff(params, lanes, span, frames, hz);
  const double offset = 0.5 * span.modulation.Worth(kSlotResonance);
  for (int i = 0; i < count; ++i)
    resonance[i] = std::clamp(lanes.resonance[frames.first + i] + offset, 0.0, 1.0);

  if (span.filterStyle == kFilterNinetyDegrees) {
    const bool plainSine = span.waveform == kWaveSine && frames.steadyWidth && count > 0 &&
                           std::abs(frames.pulseWidth[0] - 0.5) <= 1e-6;
    const bool complexSound = span.hasInputs || !plainSine;
    frames.steepSine = !complexSound;
    FollowSteepCutoff(hz, count, complexSound);
  } else {
    mLogCutoff = kNoLog;
    mLogStep = 0;
    mCutoff.Follow(hz, 0.3, count);
  }
  // The knobs rest most of the time.
  const bool steady = IsSteady(hz, count) && IsSteady(resonance, count);
  for (int i = 0; i < (steady ? std::min(1, count) : count); ++i)
    MultiModeFilter::PrepareStyle(span.filterStyle, mSampleRate, hz[i], resonance[i]);
  if (steady && count > 0) {
    std::fill_n(hz, count, hz[0]);
    std::fill_n(resonance, count, resonance[0]);
  }
  mResonance.Follow(resonance, 0.01, count);
}

void VoiceFilter::FollowSteepCutoff(double* hz, int count, bool complexSound) {
  const double highest = std::min(20000.0, 0.49 * mSampleRate);
  for (int i = 0; i < count; ++i) {
    const double target = std::clamp(hz[i], 1.0, highest);
    double& now = mCutoff.value;
    if (now == SmoothedControl::kUnset) {
      now = target;
      mLogCutoff = std::log(target);
      mLogStep = 0;
    } else if (now != target || mLogStep != 0) {
      const double part = SteepCutoffCoefficient(target, complexSound);
      const double from = std::log(std::max(1.0, now));
      now = std::exp(from + (mLogCutoff - from) * part);
      if (std::abs(now - target) < 1e-12 * target) now = target;
    }
    hz[i] = now;
  }
}

}  // namespace zarvine
