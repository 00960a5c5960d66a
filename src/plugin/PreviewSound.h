#pragma once

#include <memory>
#include <vector>

#include "dsp/SampleSlot.h"
#include "framework/core/Relaxed.h"

namespace zarvine {

// A sound that the user listens to before an oscillator gets it.
struct PreviewSound {
  struct Buffer {
    std::vector<float> samples;  // interleaved
    int channels = 1;
    double sampleRate = 0;  // 0: that of the output
    int endFrame = 0;       // below 1: to the end
  };

  std::atomic<std::shared_ptr<const Buffer>> buffer;
  iplug::Relaxed<int> currentFrame = -1;     // that plays now; -1 stopped
  iplug::Relaxed<int> blockStartFrame = -1;  // the playhead, for the editor
  double position = 0;                       // frames; audio thread
};

}  // namespace zarvine
