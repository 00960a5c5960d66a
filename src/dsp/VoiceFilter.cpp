// The filter of a voice with its envelope.
#include <algorithm>
#include <cmath>

#include "dsp/BandEdges.h"
#include "dsp/DspTables.h"
#include "dsp/Voice.h"
#include "dsp/VoiceSpan.h"

namespace zarvine {

namespace {

double Smoothstep(double x) {
  x = std::clamp(x, 0.0, 1.0);
  return (3 - 2 * x) * x * x;
}

double HighestCutoff(double sampleRate) { return std::min(20000.0, 0.49 * sampleRate); }

}  // namespace

// How fast a "90DEG" cutoff may follow its target without being heard as clicks: slowly after
// large or sudden moves and at low cutoffs.
double Voice::SteepCutoffCoefficient(double target, bool complexSound) {
  const double logTarget = std::log(target);
  const double step = logTarget - mLogCutoff;
  const double turn = std::abs(step - mLogStep);
  mLogCutoff = logTarget;
  mLogStep = step;
  const double now = std::max(1.0, mSmoothedCutoff);
  const double distance = std::abs(logTarget - std::log(now));
  const double motion = std::max({Smoothstep((turn - 1.0 / 4096) / (63.0 / 4096)),
                                  Smoothstep((std::abs(step) - 1.0 / 64) / 0.484375),
                                  Smoothstep((distance - 1.0 / 64) / 0.484375)});
  const double low = 1 - Smoothstep((0.5 * std::log(now * target) - std::log(80.0)) /
                                    (std::log(2500.0) - std::log(80.0)));
  const double seconds = complexSound ? (0.00125 * low + 0.0018) * motion + 0.00055 * low + 0.0002
                                      : 0.0013 * motion + 0.0002;
  return 1 - std::exp(-1 / (seconds * state.sampleRate));
}

void Voice::RunFilterControls(const VoiceSpan& span, VoiceFrames& frames) {
  frames.steepSine = false;
  if (span.filterType == kFilterOff) return;
  const VoiceModulation& sum = span.modulation;
  const BlockValues& params = state.params;
  const int first = frames.first, count = frames.count;
  const auto worth = [](double offset) { return std::abs(offset) > 0.001 ? offset : 0; };
  Frames sustain, cutoff, keyTrack, envAmount, velocity;
  sum.Evaluate(kSlotFilterSustain, first, count, sustain);
  sum.Evaluate(kSlotCutoff, first, count, cutoff);
  sum.Evaluate(kSlotFilterKeyTrack, first, count, keyTrack);
  sum.Evaluate(kSlotFilterEnvAmount, first, count, envAmount);
  sum.Evaluate(kSlotFilterVelocity, first, count, velocity);

  const bool steep = span.filterStyle == kFilterNinetyDegrees;
  const bool plainSine =
      span.waveform == kWaveSine && std::all_of(frames.pulseWidth, frames.pulseWidth + count,
                                                [](double w) { return std::abs(w - 0.5) <= 1e-6; });
  const bool complexSound = span.hasFm || span.hasAm || span.blends > 0 || !plainSine;
  frames.steepSine = steep && !complexSound;

  for (int i = 0; i < count; ++i) {
    const double envelope = filterEnvelope.Process(
        std::clamp(params[kSlotFilterSustain] + 0.5 * worth(sustain[i]), 0.0, 1.0));
    double hz = state.lanes.cutoff[first + i] * FastExp2(4 * worth(cutoff[i]));
    const double track = std::clamp(params[kSlotFilterKeyTrack] + keyTrack[i], 0.0, 1.0);
    if (track > 0.001) hz *= FastExp2((span.pitch - 60) * track / 12);
    const double amount = params[kSlotFilterEnvAmount] + envAmount[i];
    if (std::abs(amount) > 0.001) hz *= FastExp2(10 * amount * envelope);
    const double depth = std::clamp(params[kSlotFilterVelocity] + velocity[i], 0.0, 1.0);
    if (depth > 0.001) hz *= 1 - (1 - frames.velocity[i]) * depth;

    if (steep) {
      hz = std::clamp(hz, 1.0, HighestCutoff(state.sampleRate));
      if (mSmoothedCutoff < 0) {
        mSmoothedCutoff = hz;
        mLogCutoff = std::log(hz);
        mLogStep = 0;
      } else {
        const double part = SteepCutoffCoefficient(hz, complexSound);
        const double from = std::log(std::max(1.0, mSmoothedCutoff));
        mSmoothedCutoff = std::exp(from + (std::log(hz) - from) * part);
      }
    } else {
      mLogCutoff = -1000;
      mLogStep = 0;
      mSmoothedCutoff = mSmoothedCutoff < 0 ? hz : 0.7 * mSmoothedCutoff + 0.3 * hz;
    }

    hz = mSmoothedCutoff;
    double resonance =
        std::clamp(state.lanes.resonance[first + i] + 0.5 * sum.Worth(kSlotResonance), 0.0, 1.0);
    MultiModeFilter::PrepareStyle(span.filterStyle, state.sampleRate, hz, resonance);
    mSmoothedResonance =
        mSmoothedResonance < 0 ? resonance : 0.99 * mSmoothedResonance + 0.01 * resonance;
    frames.cutoff[i] = hz;
    frames.resonance[i] = mSmoothedResonance;
  }
}

void Voice::RunFilter(const VoiceSpan& span, VoiceFrames& frames) {
  if (span.filterType == kFilterOff || frames.steepSine) return;
  const int oversampling = state.filterOversampling;
  double* const left = frames.sound[0];
  double* const right = frames.sound[1];
  bool monoLink = false;
  const auto process = [&](int pair, int i, int type, int style, double cutoff, double resonance) {
    MultiModeFilter::ProcessStereo(mFilters[pair], mFilters[pair + 1], left[i], right[i], left[i],
                                   right[i], type, style, cutoff, resonance, state.sampleRate,
                                   &monoLink, oversampling);
  };
  const bool steepBand =
      span.filterStyle == kFilterNinetyDegrees && span.filterType == kFilterBandPass;
  for (int i = 0; i < frames.count; ++i) {
    if (steepBand) {
      double low, high;
      GetBandEdges(frames.cutoff[i], frames.resonance[i], state.sampleRate, low, high);
      process(2, i, kFilterHighPass, kFilterNinetyDegrees, low, 0);
      process(0, i, kFilterLowPass, kFilterNinetyDegrees, high, 0);
    } else {
      process(0, i, span.filterType, span.filterStyle, frames.cutoff[i], frames.resonance[i]);
    }
  }
}

}  // namespace zarvine
