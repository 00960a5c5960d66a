#pragma once

#include "dsp/AWTables.h"

namespace zarvine {

// The saw with its harmonics above a cutoff removed, or only those kept, with everything that does
// not depend on the phase worked out before. Keep one per oscillator:
//   saw.Update(tables, increment, sampleRate, cutoffHz, resonance, mode);  // cheap without change
//   y = saw.Read(phase);
// A band is a low-pass at its upper edge minus one at its lower edge, both without resonance.
class FilteredSaw {
 public:
  // `mode` 1 is the low-pass, any other the high-pass; resonance 0..0.99.
  void Update(const AWTables& tables, double normalizedFrequency, double sampleRate,
              double cutoffHz, double resonance, int mode) {
    const Settings settings{normalizedFrequency, sampleRate, cutoffHz, resonance, mode};
    if (settings == mSettings && mTables[0]) return;
    mSettings = settings;
    Prepare(tables);
  }

  // 0 <= phase < 1.
  double Read(double phase) const {
    const double x = phase * kSawTableSize;
    const int i = int(x);
    const double t = x - i;
    const size_t j = size_t(i & (kSawTableSize - 1));
    double sum = 0;
    for (int k = 0; k < 3; ++k) {
      const double a = mTables[k][j], b = mTables[k][j + 1];
      sum += mWeights[k] * (a + (b - a) * t);
    }
    return sum;
  }

 private:
  struct Settings {
    double normalizedFrequency = 0, sampleRate = 0, cutoffHz = 0, resonance = 0;
    int mode = 0;
    bool operator==(const Settings&) const = default;
  };
  void Prepare(const AWTables& tables);

  Settings mSettings;
  const float* mTables[3] = {};
  double mWeights[3] = {};
};

}  // namespace zarvine
