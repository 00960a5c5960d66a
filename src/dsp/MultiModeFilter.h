#pragma once

#include <algorithm>
#include <utility>

namespace zarvine {

enum FilterType : int { kFilterOff, kFilterLowPass, kFilterBandPass, kFilterHighPass };

enum FilterStyle : int {
  kFilterLadder,         // "LDDR": four saturating poles
  kFilterDiode,          // "Diode": two state-variable filters in series
  kFilterStateVariable,  // "StVar": the same with a wider range of resonance
  kFilterNinetyDegrees   // "90DEG": ten-pole elliptic brick wall
};

// What a step of the ladder needs.
template <class V>
struct LadderCoefficients {
  V feedback;
  V promptFeedback;  // of the high-pass, whose loop has no delay
  V input;           // each stage: out = clip (input * (in + previous in) - output * previous out)
  V output;
  V smoothing;  // of the feedback
  V gain;
};

// What filters make of the treble depends on the rate that they run at. So from 88.2 kHz on there
// are two at half the rate, each for every other sample. The ladder oversamples less instead.
constexpr int FilterTurns(double sampleRate) { return sampleRate < 88200 ? 1 : 2; }
constexpr bool TakesTurns(int type, int style) {
  return style != kFilterLadder || type == kFilterHighPass;
}

// What styles that take turns remember.
struct FilterStates {
  double svfA1 = 0, svfA2 = 0;  // first state-variable section: Diode, StVar
  double svfB1 = 0, svfB2 = 0;  // second section
  double ellip[5][2] = {};      // 90DEG
  double peak1 = 0, peak2 = 0;  // its resonance
  double hp[4] = {};            // the ladder style's high-pass
};

// The filter of one channel. A voice, a pedal or a display keeps one per channel and calls, for
// every frame:
//   MultiModeFilter::PrepareStyle(style, sampleRate, cutoffHz, resonance);
//   y = filter.Process(x, type, style, cutoffHz, resonance, sampleRate, oversampling);
// or ProcessStereo for a pair; FilterGroup.h runs the filters of several voices in step.
// A "90DEG" band-pass is a high-pass and a low-pass in series, at the edges of GetBandEdges, each
// with a filter of its own and resonance 0. Never allocates; states that blow up clear themselves.
struct MultiModeFilter : FilterStates {
  int ellipType = -1;        // response that the 90DEG states belong to
  double cachedCutoff = -1;  // what cachedTan was computed for
  double cachedRate = -1;
  double cachedTan = 0;     // tan (pi * cutoff / rate)
  double ladder[4] = {};    // outputs of the ladder's stages
  double ladderIn[4] = {};  // their previous inputs
  double ladderFb = 0;      // smoothed feedback
  bool hpReady = false;     // hp belongs to a high-pass that is running

  // The ladder's coefficients and what they were computed for.
  LadderCoefficients<double> ladderCoefficients = {};
  double ladderCutoff = -1;
  double ladderResonance = -1;
  double ladderRate = -1;
  int ladderOversampling = 0;

  FilterStates next;  // whose turn is after this one's

  void Reset() { *this = MultiModeFilter(); }
  void TakeTurns() { std::swap(static_cast<FilterStates&>(*this), next); }

  // One sample. Oversampling is 1, 2, 4, 8 or 16; resonance 0..0.99.
  double Process(double x, int type, int style, double cutoffHz, double resonance,
                 double sampleRate, int oversampling);

  // One frame of a pair with shared settings. *monoLink may be true while both filters' ladder
  // states are equal: the ladder then runs once for equal inputs, and the first frame with
  // different inputs clears the flag.
  static void ProcessStereo(MultiModeFilter& left, MultiModeFilter& right, double xLeft,
                            double xRight, double& yLeft, double& yRight, int type, int style,
                            double cutoffHz, double resonance, double sampleRate, bool* monoLink,
                            int oversampling);

  // Clears what doesn't fit the response that runs next. Process and ProcessStereo do it.
  void StartResponse(int type, int style);

  // Turns the knobs' cutoff and resonance (0..1) into what Process takes in this style.
  static void PrepareStyle(int style, double sampleRate, double& cutoffHz, double& resonance);
};

inline void MultiModeFilter::PrepareStyle(int style, double sampleRate, double& cutoffHz,
                                          double& resonance) {
  sampleRate /= FilterTurns(sampleRate);
  if (style == kFilterLadder) {
    resonance *= 0.95;
  } else if (style == kFilterDiode) {
    cutoffHz *= 0.95;
    resonance = std::min(0.95 * resonance, 0.9);
  } else if (style == kFilterStateVariable) {
    resonance = std::min(1.2 * resonance, 0.99);
  }
  if (style == kFilterNinetyDegrees) {
    cutoffHz = std::max(std::min({cutoffHz, 0.49 * sampleRate, 20000.0}), 1.0);
  } else {
    cutoffHz = std::max(std::min(cutoffHz, 0.45 * sampleRate), 10.0);
  }
  resonance = std::clamp(resonance, 0.0, 0.99);
}

}  // namespace zarvine
