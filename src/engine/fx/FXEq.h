#pragma once

#include "engine/fx/FXBase.h"

namespace zarvine {

// Three bands: a low shelf at 100 Hz, a bell at 1 kHz and a high shelf at 5 kHz.
class FXEq : public FXBase {
 public:
  enum Param { kSlope, kLow, kMid, kHigh, kMix };  // 0..1, dB, dB, dB, %

  FXEq() { UpdateSections(); }
  void Init(double sampleRate) override;
  void SetParam(int index, double value) override;

 protected:
  void Render(double* left, double* right, int frames) override;
  void Clear() override;

 private:
  struct Past {
    double in1 = 0, in2 = 0, out1 = 0, out2 = 0;
  };
  struct Section {
    double b0, b1, b2, a1, a2;
    Past past[2];  // by channel
  };
  void UpdateSections();

  double mSampleRate = 44100;
  double mSlope = 0;
  double mGainDb[3] = {};
  double mMix = 1;
  Section mSections[3];
};

}  // namespace zarvine
