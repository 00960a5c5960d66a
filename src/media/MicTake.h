#pragma once

#include <cmath>
#include <vector>

#include "plugin/arrangement/MicTakes.h"

namespace zarvine {

// A recording beside the arrangement that isn't saved yet. UI thread.
struct MicTake {
  std::vector<float> samples;  // left and right in turn
  MicTakeFrame first, last;    // as they were recorded

  bool IsEmpty() const { return samples.empty(); }
  // Whether a frame follows the last one without a jump or a change of tempo.
  bool IsContinuedBy(const MicTakeFrame& frame) const {
    const double beat = last.beat + last.beatsPerSample;
    return frame.takeNumber == last.takeNumber && frame.sampleRate == last.sampleRate &&
           std::abs(frame.beatsPerSample - last.beatsPerSample) <= 1e-12 &&
           std::abs(frame.beat - beat) <= frame.beatsPerSample / 2;
  }
  void Add(const MicTakeFrame& frame) {
    if (IsEmpty()) first = frame;
    last = frame;
    samples.insert(samples.end(), {frame.left, frame.right});
  }
};

}  // namespace zarvine
