#pragma once

#include <vector>

#include "ui/kit/FilterCurve.h"
#include "ui/kit/Toolkit.h"

namespace zarvine {

class Zarvine;

FilterSettings GetFilterSettings(const Zarvine& plugin, int oscillator);

// Draws how the filter of an oscillator answers, and keeps the curve while nothing changes.
class FilterDisplay {
 public:
  void Draw(IGraphics& g, const IRECT& r, const FilterSettings& settings);

 private:
  FilterSettings mSettings;
  std::vector<FilterCurvePoint> mCurve;  // none: not computed yet
};

}  // namespace zarvine
