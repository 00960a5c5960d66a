#pragma once

namespace zarvine {

constexpr int kMaxUnison = 64;

// How the waves of a voice spread over pitch and stereo, for the last settings.
struct UnisonSpread {
  int count;  // 0: unset
  double detune, width, pan;
  double ratio[kMaxUnison], left[kMaxUnison], right[kMaxUnison];

  // `newPan`, -1..1, moves all waves to one side, where those of the edge stay at the edge.
  void Set(int newCount, double newDetune, double newWidth, double newPan = 0);
  struct Gains {
    double left, right;
  };
  Gains GainsAt(double someWidth, int u) const;  // of one wave
};

}  // namespace zarvine
