#pragma once

#include "dsp/AWTables.h"

namespace zarvine {

// A stretch of frames in which an oscillator plays plain waves: no FM, no oversampling. Set it up
// once for all unison voices, add each one's wave, and move its phase on:
//   const double cycles = span.Begin();
//   AddSaw(span, tables, phase, ratio, leftGain, rightGain);
//   phase = wrapped(phase + ratio * cycles);
// Several times faster than one frame after another, and equal to that within a few millionths. All
// arrays have kMaxFrames values, however few count.
struct WaveSpan {
  static constexpr int kMaxFrames = 128;

  int frames = 0;                      // up to kMaxFrames
  const double* increments = nullptr;  // cycles per frame of a wave with ratio 1, not negative
  const double* offsets = nullptr;     // cycles that every phase is ahead
  double* left = nullptr;              // the waves are added here
  double* right = nullptr;             // null: only the left side is wanted

  // Cycles that a wave with ratio 1 moves through in the whole span.
  double Begin();

  // Set by Begin.
  bool steady = false;                       // all increments are equal
  alignas(64) double travelled[kMaxFrames];  // cycles before each frame
};

// `phase`, 0..1, is that of the first frame; `ratio` multiplies the frequency.
void AddSine(const WaveSpan& span, double phase, double ratio, double leftGain, double rightGain);
void AddSaw(const WaveSpan& span, const AWTables& tables, double phase, double ratio,
            double leftGain, double rightGain);
// `width` is the part of the cycle, 0..1, by which the pulse's two saws lie apart.
void AddPulse(const WaveSpan& span, const AWTables& tables, double phase, double ratio,
              double width, double leftGain, double rightGain);

}  // namespace zarvine
