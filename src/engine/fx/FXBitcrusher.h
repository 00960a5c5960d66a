#pragma once

#include <cstdint>

#include "engine/fx/FXBase.h"

namespace zarvine {

// Coarser steps in level and time.
class FXBitcrusher : public FXBase {
 public:
  enum Param { kBits, kRate, kJitter, kGate, kMix };  // bits, samples held, %, %, %

  void Init(double sampleRate) override;
  void SetParam(int index, double value) override;

 protected:
  void Render(double* left, double* right, int frames) override;
  void ClearSound() override;

 private:
  double Quantise(double x) const;

  double mHold = 1;    // samples, counted at 48 kHz above that rate
  double mFrame = 1;   // of those that one frame lasts
  double mUneven = 0;  // by how much of itself the hold varies, 0..1
  double mSteps = 0;   // per unit of level; 0 leaves it as it is
  double mJitter = 0, mGate = 0;
  double mCounter = 0;
  uint32_t mRandom = 0;  // the same after every rest, so that a song sounds as it did before
  double mHeldLeft = 0, mHeldRight = 0;
};

}  // namespace zarvine
