#pragma once

namespace zarvine {

struct BiquadCoefficients {
  double b0 = 1, b1 = 0, b2 = 0, a1 = 0, a2 = 0;
};
inline constexpr BiquadCoefficients IdentityBiquadCoefficients{};

// Bass, middle and treble of one channel of the vocoder's sidechain.
class SidechainEq {
 public:
  // Gains in dB at 200, 1000 and 4000 Hz. Unchanged ones cost nothing.
  void Tune(double low, double mid, double high, double sampleRate);
  void Process(double* lane, int n);

 private:
  struct Stage {
    BiquadCoefficients c = IdentityBiquadCoefficients;
    double x1 = 0, x2 = 0, y1 = 0, y2 = 0;
  };
  Stage mStages[3];
  double mTuned[4] = {};  // low, mid, high, sample rate
};

}  // namespace zarvine
