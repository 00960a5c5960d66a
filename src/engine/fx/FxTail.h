#pragma once

#include <functional>

#include "engine/fx/FxNodes.h"

namespace zarvine {

constexpr double kLongestTail = 3600;  // s; at 100 % feedback echoes would never end

// How long pedals sound on after what feeds them fell silent, in seconds.
struct FxTailEstimate {
  double delay = 0;  // until the echoes have fallen by 80 dB
  double reverb = 0;
  // Silence may last this long before something comes back. Even choruses take their time.
  double firstEcho = 0.1;

  // Takes in a pedal that is on the way. `readParam` gives a parameter's plain value.
  void Add(FxNodeId node, double tempo, const std::function<double(int)>& readParam);
};

// Keeps pedals running after what feeds them fell silent: the louder it was, the longer.
class FxTail {
 public:
  // Once a block, with what enters the pedals. Up to frame `playsUntil` it counts as sound even
  // where it is silent: more may enter at any time.
  void Follow(const double* left, const double* right, int frames, int playsUntil,
              double sampleRate, const FxTailEstimate& estimate);
  void Clear() { *this = {}; }

  double GainAt(int frame) const;  // of the block: 1, fading to 0 at the end
  // How far it has joined others in a pedal: rises to 1 from its first sound on.
  double JoinedAt(int frame) const;
  bool IsOver() const { return mFramesLeft <= 0; }

 private:
  double mLevel = 0;    // smoothed peak, while something enters
  int mFramesLeft = 0;  // after the block
  int mFrames = 0;      // of the block
  int mSounded = 0;     // frames from its first sound to the block; negative: it begins in it
  double mSampleRate = 1;
};

}  // namespace zarvine
