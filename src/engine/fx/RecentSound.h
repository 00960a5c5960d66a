#pragma once

#include "engine/fx/DriveCurves.h"

namespace zarvine {

// How a distortion bends a sound.
struct Bending {
  double bias = 0, gain = 1;
  DriveCurve curve = SoftCurve;
  bool operator==(const Bending&) const = default;
};

// A few frames of what came in lately, which tell what another bending would have made of it.
class RecentSound {
 public:
  void Clear() { *this = {}; }
  void Take(const double* sound, int count, double sampleRate);

  // How much further the mean of the bent sound would have moved than what silence becomes. What is
  // older counts less, as it does for the distortion's DC blocker.
  double MeanMove(const Bending& from, const Bending& to) const;

 private:
  static constexpr int kFrames = 256;
  void Bend(const Bending& bending, double* bent) const;

  double mSound[kFrames] = {};  // a ring
  int mPlace = 0, mWait = 0;    // where the next frame goes, and how many pass before it
};

}  // namespace zarvine
