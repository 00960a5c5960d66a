#pragma once

#include <algorithm>
#include <cstdint>
#include <vector>

#include "plugin/Zarvine.h"

namespace zarvine {

// A stretch of the arrangement, played through the instrument on the render's thread. Afterwards
// the transport is where it was; what was edited meanwhile stays.
class RenderedStretch {
 public:
  RenderedStretch(Zarvine& plugin, float startBeat, float endBeat);
  ~RenderedStretch();  // the engines are everybody's again
  RenderedStretch(const RenderedStretch&) = delete;
  RenderedStretch& operator=(const RenderedStretch&) = delete;

  int Rate() const { return int(mRate); }  // Hz
  int64_t Length() const { return mLength; }
  int64_t Position() const { return mPosition; }  // both in frames
  bool AtEnd() const { return mPosition >= mLength; }
  float Progress() const { return float(mPosition) / float(mLength); }
  void Restart();  // from its beginning, where nothing sounds yet

  // Appends the sound of the next block, of at most `most` frames, as interleaved stereo. What is
  // no number is silence. `look` runs after it under the engine lock. False: the sound can't go on.
  template <typename Look>
  bool RenderBlock(int64_t most, std::vector<float>& sound, Look&& look) {
    const int frames = int(std::min({most, mLength - mPosition, int64_t(mLeft.size())}));
    LetOthersIn();
    {
      const std::lock_guard lock(mPlugin.engineMutex);
      if (!Play(frames)) return false;
      look(frames);
    }
    Append(frames, sound);
    return true;
  }

 private:
  void LetOthersIn();
  bool Play(int frames);
  void Append(int frames, std::vector<float>& sound);

  Zarvine& mPlugin;
  const double mRate;
  const float mStartBeat;
  int64_t mLength = 0, mPosition = 0;
  std::vector<double> mLeft, mRight;  // one block
  bool mWasPlaying = false, mWasPedalDown = false;
  double mBeatBefore = 0;
};

}  // namespace zarvine
