#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <vector>

#include "dsp/SoundReads.h"

namespace zarvine {

// A sound with copies of half its frames, a quarter and so on, which together have fewer than it
// has itself. Who moves through the sound faster than it was recorded reads a copy in which little
// is left that would pass half the output's rate and fold back from there.
class SoundCopies {
 public:
  // `sound` stays where it is and doesn't change.
  explicit SoundCopies(const std::vector<float>& sound);
  SoundCopies(const SoundCopies&) = delete;
  SoundCopies& operator=(const SoundCopies&) = delete;

  // How soft the sound is read: 0 as it is, then through the softer sinc, then the first copy as it
  // is, and so on.
  static int SoftnessFor(double step);  // frames of the sound from one place to the next
  struct Steps {
    double from, to;
    bool Hold(double step) const { return step >= from && step < to; }
  };
  static Steps StepsFor(int softness);

  // All that lies far from the ends.
  const SoundPiece& Middle(int softness, bool loops) const {
    return mPieces[size_t(softness)][loops && softness > 1][kMiddle];
  }
  // The frames around any place from 0 to the sound's length. Beyond its ends there is silence or,
  // when the sound `loops` as a whole, its other end.
  const SoundPiece& PieceAt(int softness, double place, bool loops) const {
    const auto& pieces = mPieces[size_t(softness)][loops];
    return pieces[kMiddle].Holds(place)  ? pieces[kMiddle]
           : pieces[kStart].Holds(place) ? pieces[kStart]
                                         : pieces[kEnd];
  }

 private:
  static constexpr int kCopies = 5;
  enum { kMiddle, kStart, kEnd };
  void AddPieces(int copy, const std::vector<float>& frames, int64_t lastWhole);

  std::array<std::vector<float>, kCopies> mCopies;
  std::array<std::vector<float>, 4 * (kCopies + 1)> mEnds;  // of sound and copies
  std::array<std::array<std::array<SoundPiece, 3>, 2>, 2 * (kCopies + 1)> mPieces;
};

}  // namespace zarvine
