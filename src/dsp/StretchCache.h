#pragma once

#include <cstdint>

#include "dsp/SampleReader.h"

namespace zarvine {

// The running grains of one audio item that SampleReader::ReadStretched plays. Invalidate after a
// seek.
struct StretchCache {
  SampleReader view;  // what it was last used with
  bool valid = false;
  int grainLength = 0;  // frames
  int64_t grainIndex = 0;
  double offset = 0;              // start offset, frames
  double speed = 1;               // source frames per time frame
  double timeStep = 0;            // expected advance per call
  double expectedTime = 0;        // of the next call, while playback runs on
  double oldStart = 0;            // previous grain
  double newStart = 0;            // current grain
  bool startOnTransient = false;  // the current grain was placed on an onset
  // The frame of the current grain at which an onset began to end the crossfade early.
  static constexpr double kNoOnset = 1e9;
  double onset = kNoOnset;

  void Invalidate() { valid = startOnTransient = false; }
};

}  // namespace zarvine
