/*
 * Builds a tree of lowest and highest samples, so that a range is answered from a few nodes and
 * the loose samples at its ends. Draw cuts a view into segments, finds their samples with Warp,
 * asks QueryRange for each and averages the peaks into columns. It keeps two computed views and
 * replaces them in turn.
 */
#include "media/WaveformPeaks.h"

#include <algorithm>
#include <bit>
#include <limits>

namespace zarvine {

namespace {

constexpr float kInfinity = std::numeric_limits<float>::infinity();
// The neutral start for Fold: the first real sample replaces both ends.
constexpr PeakRange kNothing{kInfinity, -kInfinity};

// What is no number changes nothing.
void Fold(PeakRange& range, PeakRange other) {
  if (other.min < range.min) range.min = other.min;
  if (other.max > range.max) range.max = other.max;
}
void Fold(PeakRange& range, float sample) { Fold(range, {sample, sample}); }

// Position in the view -> position in the sample: its first half fills the view up to `centre`.
double Warp(double position, double centre) {
  // With a centre of 0.25, position 0.125 gives 0.25 and 0.625 gives 0.75. The centre must lie
  // between 0 and 1, or a division by 0 threatens; Draw clamps it.
  if (position < centre) return position * 0.5 / centre;
  return 0.5 + (position - centre) * 0.5 / (1 - centre);
}

}  // namespace

WaveformPeaks::WaveformPeaks(std::span<const float> samples)
    : mSampleCount(samples.size()),
      mLeafCount(std::bit_ceil(std::max((samples.size() + kBlock - 1) / kBlock, size_t(1)))),
      mNodes(2 * mLeafCount, kNothing) {
  // 1100 samples fill 18 blocks, rounded up to 32 leaves; the leaves beyond the 18th stay empty.
  for (size_t i = 0; i < samples.size(); ++i) Fold(mNodes[mLeafCount + i / kBlock], samples[i]);
  // Backwards, so both children are complete before their parent is made.
  for (size_t k = mLeafCount - 1; k > 0; --k) {
    mNodes[k] = mNodes[2 * k];
    Fold(mNodes[k], mNodes[2 * k + 1]);
  }
}

PeakRange WaveformPeaks::QueryRange(std::span<const float> samples, int first, int last) const {
  const int count = int(samples.size());
  first = std::clamp(first, 0, count);
  last = std::clamp(last, first, count);
  PeakRange range = kNothing;
  // The tree only fits samples of the length it was made with; others are searched one by one.
  if (samples.size() == mSampleCount) {
    while (first < last && first % kBlock != 0) Fold(range, samples[size_t(first++)]);
    while (first < last && last % kBlock != 0) Fold(range, samples[size_t(--last)]);
    // For 60..200 the loops above took 60..63 and 192..199 singly, which leaves leaves 1 and 2.
    // `high` is one past the end.
    size_t low = mLeafCount + size_t(first / kBlock), high = mLeafCount + size_t(last / kBlock);
    for (; low < high; low /= 2, high /= 2) {
      // The parent of such a node would reach outside the range, so the node is folded in itself.
      if (low % 2 == 1) Fold(range, mNodes[low++]);
      if (high % 2 == 1) Fold(range, mNodes[--high]);
    }
  } else {
    for (int i = first; i < last; ++i) Fold(range, samples[size_t(i)]);
  }
  return range.max >= range.min ? range : PeakRange{};
}

const std::vector<PeakRange>& WaveformPeaks::Draw(std::span<const float> samples,
                                                  PeakView view) const {
  view.columns = std::max(view.columns, 1);
  view.subSamples = std::max(view.subSamples, 1);
  view.warpCentre = std::clamp(view.warpCentre, 0.05, 0.95);
  for (const DrawnView& drawn : mDrawn) {
    if (!drawn.columns.empty() && drawn.view == view) return drawn.columns;
  }
  DrawnView& drawn = mDrawn[mNextDrawn++ % mDrawn.size()];
  drawn.view = view;
  drawn.columns.assign(size_t(view.columns), {});
  const double segments = double(view.columns) * view.subSamples;
  const auto frame = [&](double segment) {
    const double position = view.start + (view.end - view.start) * segment / segments;
    return int(double(samples.size()) * Warp(std::clamp(position, 0.0, 1.0), view.warpCentre));
  };
  for (int i = 0; i < view.columns; ++i) {
    PeakRange& column = drawn.columns[size_t(view.reversed ? view.columns - 1 - i : i)];
    for (int j = 0; j < view.subSamples; ++j) {
      const double segment = double(i) * view.subSamples + j;
      const int first = frame(segment);
      // At least one sample, so that a segment narrower than that still shows something.
      const PeakRange peaks = QueryRange(samples, first, std::max(first + 1, frame(segment + 1)));
      column.min += peaks.min / float(view.subSamples);
      column.max += peaks.max / float(view.subSamples);
    }
  }
  return drawn.columns;
}

}  // namespace zarvine
