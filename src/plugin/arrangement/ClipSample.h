#pragma once

#include <memory>
#include <mutex>
#include <vector>

#include "dsp/SoundCopies.h"

namespace zarvine {

class WaveformPeaks;  // media/WaveformPeaks.h

// A decoded audio file as clips play it. Never changes once it is made.
struct ClipSample {
  std::vector<float> left;
  std::vector<float> right;                    // empty: mono
  double sampleRate = 0;                       // Hz
  std::shared_ptr<const WaveformPeaks> peaks;  // of `left`, for drawing it; null when nobody does

  int Frames() const { return int(left.size()); }

  // What clips read that play faster than they were recorded. Most never do: the copies are made
  // when they are first asked for, which is not for the audio thread, and then kept.
  struct Copies {
    SoundCopies left, right;
  };
  const Copies& FastCopies() const {
    std::call_once(mMade, [this] {
      mCopies.reset(new Copies{SoundCopies(left), SoundCopies(right)});
    });
    return *mCopies;
  }

 private:
  mutable std::once_flag mMade;
  mutable std::unique_ptr<const Copies> mCopies;
};

}  // namespace zarvine
