#include "engine/fx/RecentSound.h"

#include <algorithm>
#include <cmath>

#include "dsp/FrameMath.h"
#include "dsp/ReferenceRate.h"

namespace zarvine {

namespace {
constexpr int kLeastApart = 8, kSpread = 9;  // frames between two of them: 8 to 16, 12 on average
constexpr int kLately = 16;                  // of them: 4 ms
}  // namespace

// At uneven distances: else a high note might be met at the same place of its wave each time.
void RecentSound::Take(const double* sound, int count, double sampleRate) {
  const int scale = std::max(1, int(std::lround(sampleRate / kReferenceRate)));
  for (; mWait < count; mPlace = (mPlace + 1) % kFrames) {
    mSound[mPlace] = sound[mWait];
    mWait += scale * (kLeastApart + mPlace * 7 % kSpread);
  }
  mWait -= count;
}

// What becomes of them, the oldest first, beside what becomes of silence.
void RecentSound::Bend(const Bending& bending, double* bent) const {
  double driven[kFrames + 4], value[kFrames + 4], integral[kFrames + 4];
  std::copy_n(mSound + mPlace, kFrames - mPlace, driven);
  std::copy_n(mSound, mPlace, driven + kFrames - mPlace);
  std::fill_n(driven + kFrames, 4, 0.0);
  for (double& x : driven) x = (x + bending.bias) * bending.gain;
  bending.curve(driven, value, integral, kFrames + 4);
  for (int i = 0; i < kFrames; ++i) bent[i] = value[i] - value[kFrames];
}

double RecentSound::MeanMove(const Bending& from, const Bending& to) const {
  constexpr double kKept = 0.98807;  // 0.999^12
  constexpr double kRest = 0.0463;   // what is older than all of them
  double before[kFrames], moves[kFrames];
  Bend(from, before);
  Bend(to, moves);
  for (int i = 0; i < kFrames; ++i) moves[i] -= before[i];
  // No further than the sound itself moves: where it has just ended a step would be heard.
  const double most = PeakOf(moves + kFrames - kLately, kLately, 0);
  const double mean = (1 - kKept) / (1 - kRest) * FeedBack(moves, kFrames, kKept, 0);
  return std::clamp(mean, -most, most);
}

}  // namespace zarvine
