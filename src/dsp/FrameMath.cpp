#include "dsp/FrameMath.h"

namespace zarvine {

// Without their sign, finite numbers are in the order of their bits. Those can be compared side by
// side, which takes a quarter of the time.
ZARVINE_HOT double PeakOf(const double* values, int count, double peak) {
  constexpr int64_t kWithoutSign = INT64_MAX;
  int64_t most = std::bit_cast<int64_t>(peak);
  for (int i = 0; i < count; ++i) {
    most = std::max(most, std::bit_cast<int64_t>(values[i]) & kWithoutSign);
  }
  return std::bit_cast<double>(most);
}

ZARVINE_HOT void Amplify(const double* values, double gain, double* out, int count) {
  for (int i = 0; i < count; ++i) out[i] = values[i] * gain;
}

}  // namespace zarvine
