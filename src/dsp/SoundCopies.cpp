#include "dsp/SoundCopies.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <limits>

#include "dsp/HotLoops.h"

namespace zarvine {

namespace {

// ---- Half the frames

constexpr int kPairs = 24;  // frames on each side that make a new one, besides the one between them

// All that half the rate can hold passes, but for its uppermost tenth. Every other weight is 0.
const std::array<float, kPairs> halfWeights = [] {
  std::array<double, kPairs> weights;
  double sum = 0;
  for (int i = 0; i < kPairs; ++i) {
    const double x = i + 0.5, angle = M_PI * x / kPairs;
    const double window = 0.42 + 0.5 * std::cos(angle) + 0.08 * std::cos(2 * angle);
    sum += weights[size_t(i)] = std::sin(M_PI * x) / x * window;
  }
  std::array<float, kPairs> scaled;
  for (size_t i = 0; i < kPairs; ++i) scaled[i] = float(0.25 * weights[i] / sum);
  return scaled;
}();

constexpr int kAtOnce = 1024;

// `odd` begins kPairs frames earlier.
ZARVINE_HOT void WeighHalf(const float* odd, const float* even, float* half) {
  using Eight = float __attribute__((vector_size(32)));
  const auto load = [](const float* from) __attribute__((always_inline)) {
    Eight eight;
    std::memcpy(&eight, from, sizeof(eight));
    return eight;
  };
  for (int i = 0; i < kAtOnce; i += 8) {
    Eight sum = 0.5f * load(even + i);
    for (int k = 0; k < kPairs; ++k)
      sum += halfWeights[size_t(k)] * (load(odd + i + kPairs - 1 - k) + load(odd + i + kPairs + k));
    std::memcpy(half + i, &sum, sizeof(sum));
  }
}

// Silence lies around the sound.
std::vector<float> Halve(const std::vector<float>& sound) {
  const int count = int(sound.size()), halfCount = count / 2 + count % 2;
  std::vector<float> half(static_cast<size_t>(halfCount));
  float odd[kAtOnce + 2 * kPairs], even[kAtOnce], result[kAtOnce];
  for (int first = 0; first < halfCount; first += kAtOnce) {
    const auto pick = [&](int pair, int side, float* to, int most) {
      const int from = std::clamp(-pair, 0, most);
      const int end = std::clamp((count + 1 - side) / 2 - pair, from, most);
      std::fill_n(to, from, 0.0f);
      for (int i = from; i < end; ++i) to[i] = sound[size_t(2 * (pair + i) + side)];
      std::fill(to + end, to + most, 0.0f);
    };
    pick(first - kPairs, 1, odd, kAtOnce + 2 * kPairs);
    pick(first, 0, even, kAtOnce);
    WeighHalf(odd, even, result);
    std::copy_n(result, std::min(kAtOnce, halfCount - first), half.begin() + first);
  }
  return half;
}

// ---- What to read

// From these steps on a copy is read through the softer sinc, and the next copy.
constexpr double kSoftFrom = 1.15, kNextFrom = 1.5;

constexpr int kRoom = 128;  // frames kept on both sides of an end
// A copy of a sound that loops has other frames up to here.
constexpr int kOthers = 2 * kPairs;

}  // namespace

int SoundCopies::SoftnessFor(double step) {
  int softness = 0;
  for (; step >= kNextFrom && softness < 2 * kCopies; step /= 2) softness += 2;
  return softness + (step >= kSoftFrom);
}

SoundCopies::Steps SoundCopies::StepsFor(int softness) {
  const double copy = 1 << softness / 2;
  if (softness % 2 == 0) return {softness == 0 ? 0 : copy * kNextFrom / 2, copy * kSoftFrom};
  const bool isLast = softness == 2 * kCopies + 1;
  return {copy * kSoftFrom, isLast ? std::numeric_limits<double>::infinity() : copy * kNextFrom};
}

SoundCopies::SoundCopies(const std::vector<float>& sound) {
  // What lies around the ends, thinned out together with the sound.
  constexpr int kReach = (kRoom + kOthers) << kCopies;
  const int64_t count = int64_t(sound.size()), lastWhole = count >> kCopies << kCopies;
  for (int loops = 0; loops < 2; ++loops) {
    for (int end = 0; end < 2; ++end) {
      const int64_t first = (end ? lastWhole : 0) - kReach;
      std::vector<float> around(2 * kReach);
      for (int64_t i = 0; i < 2 * kReach; ++i) {
        int64_t frame = first + i;
        if (loops && count > 0) frame = (frame % count + count) % count;
        if (frame >= 0 && frame < count) around[size_t(i)] = sound[size_t(frame)];
      }
      for (size_t copy = 0; copy <= kCopies; ++copy) {
        if (copy > 0) around = Halve(around);
        const auto middle = around.begin() + (kReach >> copy);
        mEnds[4 * copy + size_t(2 * loops + end)].assign(middle - kRoom, middle + kRoom);
      }
    }
  }

  AddPieces(0, sound, lastWhole);
  for (size_t copy = 1; copy <= kCopies; ++copy) {
    mCopies[copy - 1] = Halve(copy == 1 ? sound : mCopies[copy - 2]);
    AddPieces(int(copy), mCopies[copy - 1], lastWhole);
  }
}

// `lastWhole`: the place of the sound around which the frames of its end lie.
void SoundCopies::AddPieces(int copy, const std::vector<float>& frames, int64_t lastWhole) {
  const double scale = std::exp2(-copy);
  // `first` is the index of the first frame; `leftOut` frames at both ends don't count.
  const auto piece = [&](const std::vector<float>& from, int64_t first, int leftOut) {
    constexpr double kRounding = 1e-6;
    const double start = double(first + leftOut + kSincBefore) + kRounding;
    const double end =
        double(first + int64_t(from.size()) - leftOut - (kSincFrames - kSincBefore)) - kRounding;
    return SoundPiece{from.data(), start / scale, end / scale, int(first), scale};
  };
  for (size_t loops = 0; loops < 2; ++loops) {
    const auto* const ends = &mEnds[4 * size_t(copy) + 2 * loops];
    auto& pieces = mPieces[2 * size_t(copy)][loops];
    pieces[kMiddle] = piece(frames, 0, loops && copy > 0 ? kOthers : 0);
    pieces[kStart] = piece(ends[0], -kRoom, 0);
    pieces[kEnd] = piece(ends[1], (lastWhole >> copy) - kRoom, 0);
  }
  auto& soft = mPieces[2 * size_t(copy) + 1] = mPieces[2 * size_t(copy)];
  for (auto& pieces : soft)
    for (SoundPiece& one : pieces) one.soft = true;
}

}  // namespace zarvine
