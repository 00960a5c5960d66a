#pragma once

#include <cstdint>
#include <vector>

#include "dsp/NoteTail.h"
#include "dsp/StereoBuffer.h"

namespace zarvine {

// Joins pieces of sound that were cut anywhere, without a click: where they meet, the sound leaves
// its last value gently under the next piece, which keeps its attack. Pieces that fit together stay
// as they are, and so does a file that begins louder than what was heard: a drum needs its first
// frame.
class SpliceFade {
 public:
  void FitBuffers(int frames) {
    GrowTo(frames, mCuts);
    GrowTo(frames, mAttacks);
  }
  void Clear();  // nothing was heard before

  // In the coming Process another piece begins or ends at this frame.
  void Cut(int frame) { mCuts[size_t(frame)] = true; }
  // ... of which this is the first frame of a file.
  void BeginFile(int frame, StereoValue attack) {
    mAttacks[size_t(frame)].left += attack.left;
    mAttacks[size_t(frame)].right += attack.right;
  }
  bool IsHeard() const { return mLeft > 0 || mEnd.peak.left + mEnd.peak.right > kSilence; }
  void Process(StereoBuffer& sound, int frames, double sampleRate);

 private:
  static constexpr double kSilence = 1e-9;

  void Begin(StereoValue next, StereoValue attack, int length);

  std::vector<uint8_t> mCuts;         // by frame
  std::vector<StereoValue> mAttacks;  // likewise
  // The last frame of the pieces, and the largest step from frame to frame in the last moment.
  StereoValue mPiece, mStep;
  SignalEnd mEnd;  // of what was heard; its peak is that of the last moment
  FadeOut mOld;
  int mLeft = 0, mLength = 1;  // frames
};

}  // namespace zarvine
