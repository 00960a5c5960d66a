#pragma once

#include "dsp/AWTables.h"

namespace zarvine {

// A stretch of frames in which an oscillator plays plain waves: no FM, no oversampling. Set it up
// once for all unison voices, add each one's wave, and move its phase on:
//   const double cycles = span.Begin();
//   AddWave(span, tables, kWaveSawUp, phase, ratio, leftGain, rightGain);
//   phase = wrapped(phase + ratio * cycles);
// Several times faster than one frame after another, and equal to that within a few millionths. All
// arrays have kMaxFrames values, however few count.
struct WaveSpan {
  static constexpr int kMaxFrames = 128;

  int frames = 0;                      // up to kMaxFrames
  const double* increments = nullptr;  // cycles per frame of a wave with ratio 1, not negative
  const double* offsets = nullptr;     // cycles that every phase is ahead
  const double* widths = nullptr;      // the part of the cycle in which its first half passes;
                                       // null: plain sines and saws
  double* left = nullptr;              // the waves are added here
  double* right = nullptr;             // null: only the left side is wanted

  // Cycles that a wave with ratio 1 moves through in the whole span.
  double Begin();

  // Set by Begin.
  bool steady = false;                       // all increments are equal
  alignas(64) double travelled[kMaxFrames];  // cycles before each frame
};

// `phase`, 0..1, is that of the first frame; `ratio` multiplies the frequency. Any waveform up to
// kWaveExpRampDown.
void AddWave(const WaveSpan& span, const AWTables& tables, int waveform, double phase, double ratio,
             double leftGain, double rightGain);

}  // namespace zarvine
