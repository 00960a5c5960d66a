#include "dsp/BandEdges.h"

#include <algorithm>
#include <cmath>

namespace zarvine {

void GetBandEdges(double centerHz, double width, double sampleRate, double& lowHz, double& highHz) {
  const double limit = std::max(std::min(0.49 * sampleRate, 20000.0), 1.0);
  const double centre = std::max(std::min(centerHz, limit), 1.0);
  const double factor = std::exp2(0.125 + 3.875 * std::clamp(width, 0.0, 0.99));
  lowHz = std::max(centre / factor, 1.0);
  highHz = std::min(centre * factor, limit);
}

double SteepLowpassGain(double ratio) {
  // 1 / sqrt(1 + ratio^128); beyond the limits the sum has no room for the smaller term.
  const double x = 128 * std::log(std::max(ratio, 1e-15));
  if (x > 80) return std::exp(-x / 2);
  if (x < -80) return 1;
  return 1 / std::sqrt(std::exp(x) + 1);
}

}  // namespace zarvine
