#pragma once

#include <algorithm>

#include "dsp/SoundCopies.h"
#include "dsp/voice/VoiceSpan.h"

namespace zarvine {

// Reads single frames of a sample for a stretch of a voice. Most of them are read all at once at
// its end, which takes half the time.
class SampleReads {
 public:
  explicit SampleReads(const SoundCopies& copies) : mCopies(copies) {}

  // Adds the sample at a place to `sound` at a frame. Between two whole numbers of `softness` it
  // fades from one to the next.
  void Add(double softness, bool loops, double place, double gain, int frame, double* sound) {
    const int whole = int(softness);
    const double next = softness - whole;
    AddOne(whole, loops, place, gain * (1 - next), frame, sound);
    if (next > 0) AddOne(whole + 1, loops, place, gain * next, frame, sound);
  }

  void Finish(double* sound) {
    if (mCount == 0) return;
    double values[kMost];
    std::fill_n(values, mCount, 0.0);
    AddReads(*mPiece, mPlaces, mGains, values, mCount);
    for (int i = 0; i < mCount; ++i) sound[mFrames[i]] += values[i];
    mCount = 0;
  }

 private:
  void AddOne(int softness, bool loops, double place, double gain, int frame, double* sound) {
    const SoundPiece& middle = mCopies.Middle(softness, loops);
    if (mCount == 0) mPiece = &middle;
    if (mPiece != &middle || !middle.Holds(place)) {
      sound[frame] += gain * ReadSound(mCopies.PieceAt(softness, place, loops), place);
      return;
    }
    mPlaces[mCount] = place;
    mGains[mCount] = gain;
    mFrames[mCount++] = frame;
  }

  const SoundCopies& mCopies;
  static constexpr int kMost = 4 * kFramesAtOnce;  // two grains of a head and of its partner
  const SoundPiece* mPiece = nullptr;              // that all are read from
  double mPlaces[kMost], mGains[kMost];
  int mFrames[kMost], mCount = 0;
};

}  // namespace zarvine
