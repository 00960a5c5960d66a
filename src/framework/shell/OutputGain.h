#pragma once

#include <algorithm>

namespace iplug {

// Turns the sound down on its way to a device before it clips there: at once where a peak passes
// -1 dB, so that the wave keeps its shape from there on. It is held until a few bars have stayed
// below, and returns too slowly to be heard: one mixes by what one hears, and files have no such
// gain.
class OutputGain {
 public:
  void Begin(double sampleRate) {
    *this = OutputGain();
    mHoldFrames = int(3 * sampleRate);
    mBackFrames = int(5 * sampleRate);
  }

  // `peak` is that of all channels in the next frame; returns the gain for them.
  double Follow(double peak) {
    if (peak * mGain > kTop) {
      mGain = kTop / peak;
      mBackStep = (1 - mGain) / mBackFrames;
      mHeld = 0;
    } else if (peak * mGain > kNearTop) {
      mHeld = 0;  // the same sound goes on: letting the gain back would only make it pump
    } else if (mGain < 1 && ++mHeld > mHoldFrames) {
      mGain = std::min(1.0, mGain + mBackStep);
    }
    return mGain;
  }

 private:
  static constexpr double kTop = 0.8912509381337456;  // -1 dB
  static constexpr double kNearTop = 0.9 * kTop;

  double mGain = 1;
  int mHeld = 0, mHoldFrames = 0;  // frames since the last peak
  int mBackFrames = 1;             // for the whole way back
  double mBackStep = 0;            // a frame
};

}  // namespace iplug
