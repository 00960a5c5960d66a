#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <vector>

namespace zarvine {

// The lowest and the highest sample of a range; both 0 when there is none.
struct PeakRange {
  float min = 0, max = 0;
};

// The part of a sample that is drawn, and how.
struct PeakView {
  int columns = 1;
  double start = 0, end = 1;  // of the sample's length
  double warpCentre = 0.5;    // where in the view the sample's middle stands, 0.05..0.95
  bool reversed = false;
  int subSamples = 1;  // segments whose peaks a column averages

  bool operator==(const PeakView&) const = default;
};

// Answers quickly how high a long sample reaches anywhere, for drawing it. Made with the sample and
// never changed; every question gets the samples that it was made for.
class WaveformPeaks {
 public:
  explicit WaveformPeaks(std::span<const float> samples);

  // The samples from `first` on, up to the one before `last`. Any thread.
  PeakRange QueryRange(std::span<const float> samples, int first, int last) const;

  // One range a column, valid until the next but one other view is asked for. UI thread.
  const std::vector<PeakRange>& Draw(std::span<const float> samples, PeakView view) const;

 private:
  static constexpr int kBlock = 64;  // samples a leaf stands for

  size_t mSampleCount;
  // A binary tree: 1 is the root, node k has the children 2k and 2k + 1, the leaves are the second
  // half. Empty ranges have min > max.
  size_t mLeafCount;
  std::vector<PeakRange> mNodes;

  // Two views are often drawn in turn: the oscillator's and that of an overlay.
  struct DrawnView {
    PeakView view;
    std::vector<PeakRange> columns;  // none: nothing was drawn yet
  };
  mutable std::array<DrawnView, 2> mDrawn;
  mutable size_t mNextDrawn = 0;
};

}  // namespace zarvine
