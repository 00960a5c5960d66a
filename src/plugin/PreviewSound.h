#pragma once

#include <memory>
#include <vector>

#include "engine/fx/CutFade.h"
#include "framework/core/Relaxed.h"

namespace zarvine {

// A sound that the user listens to before an oscillator gets it. Exchanged under the engine lock;
// to play it, set the frame where it starts.
struct PreviewSound {
  using Samples = std::unique_ptr<const std::vector<float>>;  // interleaved

  // From now on the part between these places, 0..1, plays: at least one frame. Gives back the
  // sound that was there, to be freed outside the lock.
  [[nodiscard]] Samples Start(Samples sound, int soundChannels, double rate, double from,
                              double to);
  // Another part of the same sound, while it plays: with `restart` it begins there anew. The thread
  // that starts sounds.
  void Move(double from, double to, bool restart);
  void Stop() {
    currentFrame = blockStartFrame = -1;
    position = -1;
  }

  Samples samples;
  int channels = 1;
  double sampleRate = 0;             // 0: that of the output
  iplug::Relaxed<int> endFrame = 0;  // below 1: to the end

  iplug::Relaxed<int> currentFrame = -1;     // that plays now, -1 stopped
  iplug::Relaxed<int> blockStartFrame = -1;  // the playhead, for the editor
  double position = -1;                      // frames; -1 not started

  // Adds to the outputs, which may be null.
  void Render(double* left, double* right, int frames, double outputRate);

 private:
  int Read(double* left, double* right, int frames, double outputRate);

  CutFade mCut;
  bool mSounds = false;  // it did when it was last rendered
};

}  // namespace zarvine
