/*
 * Splits a voice into bands, multiplies each by the modulator's level for the same band and frame,
 * and writes the sum over the voice's samples. Process does this through ImposeLevels, then lets
 * AddSibilance mix in the sidechain's highs, and last checks for values that are not finite.
 * Filter and sibilance states run on between calls until Silence clears them; mSounded tells
 * whether there is anything to clear.
 */
#include "dsp/CarrierBandBank.h"

#include <algorithm>
#include <cmath>

#include "dsp/HotLoops.h"

namespace zarvine {

namespace {

constexpr double kOutputGain = 4;

ZARVINE_KERNEL double Sum(const BandLanes& lanes) {
  return (lanes[0] + lanes[2]) + (lanes[1] + lanes[3]);
}

struct Span {
  BandFilters& filters;
  double* samples[2];
  const VocoderEnvelopes& envelopes;
  // `first` applies to the envelopes alone; the samples start at index 0.
  int first, frames, groups;
};

ZARVINE_HOT void ImposeLevels(const Span& span) {
  for (int t = 0; t < span.frames; ++t) {
    for (int channel = 0; channel < 2; ++channel) {
      const double sample = span.samples[channel][t];
      const BandLanes* levels = span.envelopes.At(span.first + t, channel);
      BandLanes sum{};
      for (int group = 0; group < span.groups; ++group) {
        BandLanes y;
        span.filters.Step(channel, group, sample, y);
        sum += y * levels[group];
      }
      span.samples[channel][t] = kOutputGain * Sum(sum);
    }
  }
}

}  // namespace

void CarrierBandBank::Init() {
  Silence();
  mFactor = 0;
  // Sets the count back to 8, so a caller's own SetBandCount has to come after Init.
  SetBandCount(8);
}

void CarrierBandBank::Silence() {
  // Spares clearing states that nothing has touched since the last time. Process therefore sets
  // mSounded before it runs the filters.
  if (!mSounded) return;
  mSounded = false;
  mFilters.Silence();
  std::fill_n(&mSibilance[0][0], 4, 0.0);
}

void CarrierBandBank::Process(double* left, double* right, int first, int frames,
                              const VocoderEnvelopes& envelopes, double sampleRate,
                              double sibilance, const double* sidechainLeft,
                              const double* sidechainRight) {
  if (!IsConfiguredFor(sampleRate)) Tune(1, sampleRate);
  mSounded = true;
  ImposeLevels({mFilters, {left, right}, envelopes, first, frames, Groups()});
  // At or below this limit the sidechain pointers are not used at all, and the sibilance states
  // stand still.
  if (sibilance > 0.001) {
    AddSibilance(0, left, sidechainLeft + first, frames, sibilance);
    AddSibilance(1, right, sidechainRight + first, frames, sibilance);
  }
  // What is no number stays in the filters, so the last frame shows it.
  if (frames <= 0 || std::isfinite(left[frames - 1] + right[frames - 1])) return;
  // Clears the states so that the next call starts from zeros. In the samples only the bad frames
  // become 0; finite ones before them stay.
  Silence();
  const auto isBad = [](double sample) { return !std::isfinite(sample); };
  std::replace_if(left, left + frames, isBad, 0.0);
  std::replace_if(right, right + frames, isBad, 0.0);
}

// The sidechain, high-passed twice. The corner stays well below the highest frequency there is.
void CarrierBandBank::AddSibilance(int channel, double* samples, const double* sidechain,
                                   int frames, double amount) {
  // About 0.77 at 48000 Hz. Lower rates than 44100 count as 44100, which keeps it under 0.83:
  // below 1, a state never overshoots its input.
  const double follow = 2 * std::sin(18849.5559 / std::max(44100.0, mSampleRate));
  double low1 = mSibilance[channel][0], low2 = mSibilance[channel][1];
  for (int t = 0; t < frames; ++t) {
    low1 += (sidechain[t] - low1) * follow;
    // What the low-pass leaves over is the high part; the second stage does the same to that.
    const double high = sidechain[t] - low1;
    low2 += (high - low2) * follow;
    samples[t] += kOutputGain * 2 * amount * (high - low2);
  }
  // Stored so that the next block goes on without a step.
  mSibilance[channel][0] = low1;
  mSibilance[channel][1] = low2;
}

}  // namespace zarvine
