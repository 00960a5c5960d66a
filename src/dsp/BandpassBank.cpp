/*
 * Turns the sidechain into one smoothed level per band, channel and frame, which the carrier's
 * side later multiplies its own bands by. AnalyzeEnvelopes checks the tuning, decides which input
 * each channel hears and makes coefficients of the offsets; FollowLevels then filters, rectifies,
 * follows and smooths frame by frame. Levels and filter states carry over from call to call, so
 * stretches have to come in the order of time.
 */
#include "dsp/BandpassBank.h"

#include <algorithm>
#include <cmath>

#include "dsp/HotLoops.h"

namespace zarvine {

namespace {

struct Span {
  BandFilters& filters;
  BandLanes (&levels)[2][kBandGroups];
  BandLanes (&smoothed)[2][kBandGroups];
  const double* inputs[2];
  VocoderEnvelopes& envelopes;
  // `first` counts only in the envelopes: inputs[channel][0] already belongs to frame `first`.
  int first, frames, groups;
  double attack, release, smoothing;  // part of the last value that stays
};

ZARVINE_HOT void FollowLevels(const Span& span) {
  const double rise = 1 - span.attack, fresh = 1 - span.smoothing;
  for (int t = 0; t < span.frames; ++t) {
    for (int channel = 0; channel < 2; ++channel) {
      const double x = span.inputs[channel] ? span.inputs[channel][t] : 0;
      BandLanes* out = span.envelopes.At(span.first + t, channel);
      for (int group = 0; group < span.groups; ++group) {
        BandLanes y;
        span.filters.Step(channel, group, x, y);
        const BandLanes size = y < 0.0 ? -y : y;
        BandLanes& level = span.levels[channel][group];
        // Chosen for each lane by itself. With attack 0.95, a level of 0 under a steady size of 1
        // goes to 0.05, then 0.0975. A falling level ignores the size and just shrinks by
        // `release`.
        level = size > level ? rise * size + span.attack * level : span.release * level;
        BandLanes& smoothed = span.smoothed[channel][group];
        // At a smoothing of 0 the level passes unchanged; at 1 the old value would stay for good.
        smoothed = span.smoothing * smoothed + fresh * level;
        out[group] = smoothed;
      }
    }
  }
}

// 0 also for a lane that holds anything but numbers, which would stay in the filters for good.
double Peak(const double* lane, int frames) {
  double peak = 0, sum = 0;
  for (int t = 0; lane && t < frames; ++t) {
    peak = std::max(peak, std::abs(lane[t]));
    sum += lane[t];
  }
  // std::max drops a NaN, so the peak alone would not show it; the sum does.
  return std::isfinite(sum) ? peak : 0;
}

}  // namespace

void BandpassBank::AnalyzeEnvelopes(const double* left, const double* right, int first, int frames,
                                    double sampleRate, VocoderEnvelopes& envelopes,
                                    double attackOffset, double releaseOffset, double smoothing) {
  if (!IsConfiguredFor(sampleRate)) Tune(1, sampleRate);
  envelopes.SetGroups(Groups());
  frames = std::min(frames, envelopes.Frames() - first);
  const double leftPeak = Peak(left, frames), rightPeak = Peak(right, frames);
  // FollowLevels reads a null input as zeros, so the filters and levels still run and die away.
  if (leftPeak == 0) left = nullptr;
  if (rightPeak == 0) right = nullptr;
  // A channel between the two limits, say with a peak of 1e-8, keeps its own signal.
  if (leftPeak > 1e-6 && rightPeak <= 1e-9) right = left;
  if (rightPeak > 1e-6 && leftPeak <= 1e-9) left = right;
  // The clamps keep attack and release below 1, where a level could no longer rise or fall: an
  // attackOffset of 0.1 gives 0.9999, not 1.05.
  FollowLevels({mFilters,
                mLevels,
                mSmoothed,
                {left, right},
                envelopes,
                first,
                frames,
                Groups(),
                std::clamp(attackOffset + 0.95, 0.001, 0.9999),
                std::clamp(releaseOffset + 0.999, 0.001, 0.9999),
                smoothing});
}

}  // namespace zarvine
