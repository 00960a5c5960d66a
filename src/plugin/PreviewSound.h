#pragma once

#include <memory>
#include <vector>

#include "framework/core/Relaxed.h"

namespace zarvine {

// A sound that the user listens to before an oscillator gets it. Exchanged under the engine lock;
// to play it, set the frame where it starts.
struct PreviewSound {
  std::unique_ptr<const std::vector<float>> samples;  // interleaved
  int channels = 1;
  double sampleRate = 0;  // 0: that of the output
  int endFrame = 0;       // below 1: to the end

  iplug::Relaxed<int> currentFrame = -1;     // that plays now, -1 stopped
  iplug::Relaxed<int> blockStartFrame = -1;  // the playhead, for the editor
  double position = -1;                      // frames; -1 not started

  // Adds to the outputs, which may be null.
  void Render(double* left, double* right, int frames, double outputRate);

 private:
  void Stop() {
    currentFrame = blockStartFrame = -1;
    position = -1;
  }
};

}  // namespace zarvine
