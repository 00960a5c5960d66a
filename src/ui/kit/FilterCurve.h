#pragma once

#include <vector>

namespace zarvine {

// What the response of a voice's filter depends on.
struct FilterSettings {
  int type = 0, style = 0;  // FilterType, FilterStyle
  int oversampling = 1;
  double cutoff = 1000, resonance = 0;  // as the knobs stand; Hz, 0..1
  double sampleRate = 44100;
  bool plainSine = false;  // nothing but an unbent sine comes in: "90DEG" cuts that more steeply

  bool operator==(const FilterSettings&) const = default;
};

struct FilterCurvePoint {
  double hz, db;
};

// How much quiet sounds are raised or lowered, by rising frequency from 1 Hz on. It is measured on
// the voices' filter itself, so that picture and sound can't part. Takes a few milliseconds.
std::vector<FilterCurvePoint> ComputeFilterCurve(const FilterSettings& settings);

}  // namespace zarvine
