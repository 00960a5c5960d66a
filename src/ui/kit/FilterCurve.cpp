/*
 * Computes the gain of a filter over frequency, in dB, for drawing. LinearFilter runs the real
 * MultiModeFilter for single samples, reads its matrices off the results and solves them for each
 * frequency, so the curve follows the filter's own code. ComputeFilterCurve first settles rate,
 * cutoff and resonance, then builds one such filter, two for the steep band, or uses SteepSineGain
 * instead. The points come back in rising order of frequency.
 */
#include "ui/kit/FilterCurve.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <complex>
#include <optional>

#include "dsp/BandEdges.h"
#include "dsp/MultiModeFilter.h"
#include "dsp/SteepSineGain.h"

namespace zarvine {

namespace {

// Has to be at least the length of the longest list from StatesOf, as the arrays below are filled
// to that length.
constexpr int kMostStates = 12;
constexpr double kNudge = 1e-7;  // so small that nothing in the filter saturates

// What the filter carries from one sample to the next.
std::vector<double*> StatesOf(MultiModeFilter& filter, int type, int style) {
  // The pointers lead into `filter` and are good only as long as it lives. Their order numbers the
  // states, and the same order serves for nudging and for reading.
  std::vector<double*> states;
  const auto add = [&](auto&... state) { (states.push_back(&state), ...); };
  if (style == kFilterLadder && type == kFilterHighPass) {
    for (double& state : filter.hp) add(state);
  } else if (style == kFilterLadder) {
    for (double& state : filter.ladder) add(state);
    for (double& state : filter.ladderIn) add(state);
    add(filter.ladderFb);
  } else if (style == kFilterNinetyDegrees) {
    for (auto& section : filter.ellip) add(section[0], section[1]);
    add(filter.peak1, filter.peak2);
  } else {
    add(filter.svfA1, filter.svfA2, filter.svfB1, filter.svfB2);
  }
  return states;
}

// The filter for quiet sounds as matrices: each sample gives
//   states = transition * states + input * x, y = output * states + direct * x.
class LinearFilter {
 public:
  LinearFilter(int type, int style, double cutoff, double resonance, double sampleRate,
               int oversampling)
      : mSampleRate(sampleRate) {
    // Each run takes a new filter, nudges one state or the input, and processes one sample.
    // Dividing by the nudge gives the answer to a 1, because the filter is linear at that size.
    // The nudge comes after StartResponse, so that nothing set up there replaces it.
    const auto step = [&](int nudged, double x) {
      MultiModeFilter filter;
      filter.StartResponse(type, style);
      const std::vector<double*> states = StatesOf(filter, type, style);
      mStates = int(states.size());
      if (nudged >= 0) *states[size_t(nudged)] = kNudge;
      const double y = filter.Process(x, type, style, cutoff, resonance, sampleRate, oversampling);
      Step result{y / kNudge, {}};
      for (size_t i = 0; i < states.size(); ++i) result.states[i] = *states[i] / kNudge;
      return result;
    };
    // Has to come first: it sets mStates, which the loop below counts to. With -1 no state is
    // nudged.
    mInput = step(-1, kNudge);
    for (int i = 0; i < mStates; ++i) mNudged[size_t(i)] = step(i, 0);
  }

  // Solves (z - transition) * x = input by elimination.
  double GainAt(double hz) const {
    using Complex = std::complex<double>;
    // A sine at `hz` turns by this angle from one sample to the next; at half the sample rate z is
    // -1.
    const Complex z = std::polar(1.0, 2 * M_PI * hz / mSampleRate);
    const size_t count = size_t(mStates);
    Complex rows[kMostStates][kMostStates + 1];
    for (size_t r = 0; r < count; ++r) {
      // Row r, column c is what state c adds to state r. The extra column on the right holds the
      // input.
      for (size_t c = 0; c < count; ++c) rows[r][c] = -mNudged[c].states[r];
      rows[r][r] += z;
      rows[r][count] = mInput.states[r];
    }
    for (size_t c = 0; c < count; ++c) {
      size_t pivot = c;
      // Dividing by the largest entry of the column keeps rounding errors small.
      for (size_t r = c + 1; r < count; ++r) {
        if (std::norm(rows[r][c]) > std::norm(rows[pivot][c])) pivot = r;
      }
      // std::norm is the square of the size, so this means below 1e-20: there is no usable
      // solution.
      if (std::norm(rows[pivot][c]) < 1e-40) return 0;
      if (pivot != c) std::swap(rows[pivot], rows[c]);
      const Complex scale = 1.0 / rows[c][c];
      for (size_t r = c + 1; r < count; ++r) {
        const Complex factor = rows[r][c] * scale;
        if (factor == 0.0) continue;
        // Column c itself is left as it is, since nothing below the diagonal is read again.
        for (size_t k = c + 1; k <= count; ++k) rows[r][k] -= factor * rows[c][k];
      }
    }
    Complex sum = mInput.output;
    Complex x[kMostStates];
    // Goes backwards, as each unknown needs those after it. The output is summed on the way,
    // beginning with the direct part.
    for (size_t r = count; r-- > 0;) {
      x[r] = rows[r][count];
      for (size_t k = r + 1; k < count; ++k) x[r] -= rows[r][k] * x[k];
      x[r] /= rows[r][r];
      sum += mNudged[r].output * x[r];
    }
    const double gain = std::abs(sum);
    // A NaN would pass through std::max in ComputeFilterCurve and end up in the curve.
    return std::isfinite(gain) ? gain : 0;
  }

 private:
  struct Step {
    double output = 0;
    std::array<double, kMostStates> states{};
  };
  const double mSampleRate;
  int mStates = 0;
  Step mInput;                            // what an input of 1 leads to
  std::array<Step, kMostStates> mNudged;  // what each state at 1 leads to
};

// Evenly spaced for the eye, and closer around the edges, where peaks are narrow.
std::vector<double> Frequencies(double top, std::initializer_list<double> edges) {
  constexpr int kSteps = 511;
  constexpr double kAround[] = {0.95, 0.98, 0.99, 0.995, 1, 1.005, 1.01, 1.02, 1.05};
  std::vector<double> frequencies;
  // Equal ratios, from 1 Hz to `top`: with 20000 Hz each step is about 2% higher than the last.
  for (int i = 0; i <= kSteps; ++i) frequencies.push_back(std::exp(std::log(top) * i / kSteps));
  for (const double edge : edges) {
    for (const double factor : kAround) frequencies.push_back(std::clamp(edge * factor, 1.0, top));
  }
  std::sort(frequencies.begin(), frequencies.end());
  // Edges that coincide or are clamped give equal values. Sorting has to come first, as
  // std::unique only compares neighbours.
  frequencies.erase(std::unique(frequencies.begin(), frequencies.end()), frequencies.end());
  return frequencies;
}

}  // namespace

std::vector<FilterCurvePoint> ComputeFilterCurve(const FilterSettings& s) {
  const double rate = s.sampleRate / FilterTurns(s.sampleRate);  // sounds the same
  // Stays just below half the rate: 32000 gives 15680 Hz, while 44100 would give 21609 and is cut
  // to 20000.
  const double top = std::min(0.49 * rate, 20000.0);
  double cutoff = s.cutoff, resonance = s.resonance;
  // Comes before the edges and the filters, which take cutoff and resonance as they stand after
  // this call.
  MultiModeFilter::PrepareStyle(s.style, rate, cutoff, resonance);
  // The steep band is a high-pass and a low-pass at its edges.
  const bool steepBand = s.style == kFilterNinetyDegrees && s.type == kFilterBandPass;
  // For all but the steep band both edges stay at the cutoff, so `high` below is simply the
  // cutoff.
  double low = cutoff, high = cutoff;
  if (steepBand) GetBandEdges(cutoff, resonance, rate, low, high);

  SteepSineGain sine(rate, s.type);
  std::optional<LinearFilter> filter, highPass;
  if (s.type != kFilterOff && !s.plainSine) {
    const int type = steepBand ? int(kFilterLowPass) : s.type;
    // The low-pass sits at the upper edge and the high-pass at the lower one. Both get a resonance
    // of 0, as it has already gone into the distance between the edges.
    filter.emplace(type, s.style, high, steepBand ? 0 : resonance, rate, s.oversampling);
    if (steepBand) highPass.emplace(kFilterHighPass, s.style, low, 0, rate, s.oversampling);
  }
  std::vector<FilterCurvePoint> curve;
  for (const double hz : Frequencies(top, {cutoff, low, high})) {
    double gain = 1;
    if (filter) {
      // One filter follows the other, so their gains multiply: 0.5 and 0.5 give 0.25, about -12
      // dB.
      gain = filter->GainAt(hz) * (highPass ? highPass->GainAt(hz) : 1);
    } else if (s.type != kFilterOff) {
      gain = sine.At(hz, cutoff, resonance);
    }
    // The least gain of 1e-6 sets a floor of -120 dB and keeps the logarithm finite. A filter that
    // is off has a gain of 1, a flat line at 0 dB.
    curve.push_back({hz, 20 * std::log10(std::max(gain, 1e-6))});
  }
  return curve;
}

}  // namespace zarvine
