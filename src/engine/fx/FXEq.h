#pragma once

#include "engine/fx/FXBase.h"

namespace zarvine {

// Three bands: a low shelf at 100 Hz, a bell at 1 kHz and a high shelf at 5 kHz.
class FXEq : public FXBase {
 public:
  enum Param { kSlope, kLow, kMid, kHigh, kMix };  // 0..1, dB, dB, dB, %

  FXEq() {
    mMix = 1;
    UpdateSections();
  }
  void Init(double sampleRate) override;
  void SetParam(int index, double value) override;
  void TakePreset() override { mJumps = true; }

 protected:
  void Render(double* left, double* right, int frames) override;
  void ClearSound() override;

 private:
  struct Section {
    double b0, b1, b2, a1, a2;
  };
  void UpdateSections();
  void MoveSections();
  void Filter(double* left, double* right, int frames);

  double mSampleRate = 44100;
  double mSlope = 0;
  double mGainDb[3] = {};
  Section mSections[3] = {}, mWanted[3];  // on their way to where the knobs want them
  bool mMoves = false, mJumps = false;
  // The last two frames before each section and after the last one. Kept as sound, so that new
  // gains don't make it jump.
  double mPast[4][2][2] = {};  // the newest first, left and right
};

}  // namespace zarvine
