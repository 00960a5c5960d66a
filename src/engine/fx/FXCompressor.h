#pragma once

#include "engine/fx/FXBase.h"

namespace zarvine {

// Turns peaks above the threshold down, the louder channel deciding for both. No make-up gain.
class FXCompressor : public FXBase {
 public:
  enum Param { kThreshold, kRatio, kAttack, kRelease, kMix };  // dB, n to 1, ms, ms, %

  void Init(double sampleRate) override;
  void SetParam(int index, double value) override;

 protected:
  void Render(double* left, double* right, int frames) override;
  void ClearSound() override;

 private:
  void UpdateTimes();

  double mSampleRate = 44100;
  double mThreshold = 1;  // level
  double mSlope = 0;      // 1 - 1 / ratio
  double mAttackMs = 10, mReleaseMs = 100;
  double mAttackKeep = 0, mReleaseKeep = 0;  // of the envelope after a sample
  double mThresholdNow = 1, mSlopeNow = 0;   // following the settings
  double mEnvelope = 0;
};

}  // namespace zarvine
