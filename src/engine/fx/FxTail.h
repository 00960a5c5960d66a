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

constexpr double kTailEnd = 1e-6;  // a fading tail below it is over

// Keeps pedals running after what feeds them fell silent: the louder it was, the longer.
class FxTail {
 public:
  // Once a block. `peak`: of what enters the pedals, both channels together. `silent`: nothing
  // enters them, and nothing is about to.
  void Follow(double peak, bool silent, int frames, double sampleRate,
              const FxTailEstimate& estimate);
  void Clear() { *this = {}; }

  double Gain() const { return mGain; }  // 1, fading to 0 at the end
  bool IsOver() const { return mGain < kTailEnd; }
  int FramesLeft() const { return mFramesLeft; }

 private:
  double mGain = 0;
  double mLevel = 0;       // smoothed peak
  double mSilentTime = 0;  // seconds
  int mFramesLeft = 0;
};

}  // namespace zarvine
