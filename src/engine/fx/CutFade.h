#pragma once

#include "dsp/NoteTail.h"

namespace zarvine {

// Hides where a stereo sound breaks off because something behind it has changed at once: what was
// heard last runs out under the new sound, which fades in.
class CutFade {
 public:
  // The next Process begins with another sound. `frames` are those of the fade.
  void Begin(int frames) { mWanted = frames; }
  void BeginAt(double sampleRate) { Begin(int(0.005 * sampleRate)); }
  // The next Process begins in the middle of a sound that was silent here.
  void Enter(double sampleRate) {
    BeginAt(sampleRate);
    mEnters = true;
  }
  void Clear() { *this = CutFade(); }  // a new start: nothing was heard before
  bool IsFading() const { return mWanted > 0 || mLeft > 0; }  // or will in the next Process
  // Within the last frames.
  bool IsHeard() const {
    constexpr double kSilence = 1e-7;  // a tail never comes to nothing
    return mEnd.peak.left + mEnd.peak.right + mPeak.left + mPeak.right > kSilence;
  }
  // Every block, in place. Null for a side that isn't there.
  void Process(double* left, double* right, int frames);

 private:
  void Remember(const double* left, const double* right, int frames);

  SignalEnd mEnd;
  StereoValue mPeak;     // of the stretch before the one that mEnd has begun
  int mStretchLeft = 0;  // frames
  FadeOut mOld;
  bool mEnters = false;
  int mWanted = 0, mLeft = 0, mLength = 1;  // frames
};

}  // namespace zarvine
