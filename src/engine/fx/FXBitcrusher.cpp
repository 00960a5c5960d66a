#include "engine/fx/FXBitcrusher.h"

#include <algorithm>
#include <cmath>

#include "dsp/ReferenceRate.h"
#include "dsp/Xorshift.h"

namespace zarvine {

void FXBitcrusher::Init(double sampleRate) {
  mFrame = std::min(1.0, kReferenceRate / sampleRate);
  Clear();
}

void FXBitcrusher::ClearSound() {
  mCounter = mHeldLeft = mHeldRight = 0;
  mRandom = 2463534242;
}

void FXBitcrusher::SetParam(int index, double value) {
  switch (index) {
    case kBits:
      mSteps = value < 31.9 ? std::exp2(std::max(value, 1.0) - 1) : 0;
      break;
    case kRate:
      mHold = std::max(value, 1.0);
      break;
    case kJitter:
      mJitter = value / 100;
      break;
    case kGate:
      mGate = value / 100;
      break;
    case kMix:
      mMix = value / 100;
      break;
  }
  mUneven = std::min(mJitter + 0.5 * mGate, 1.0);
}

double FXBitcrusher::Quantise(double x) const {
  return mSteps > 0 ? std::round(x * mSteps) / mSteps : x;
}

void FXBitcrusher::Render(double* left, double* right, int frames) {
  if (mMix < kLeastMix) return;
  // What is still held follows a change of depth.
  double heldLeft = Quantise(mHeldLeft), heldRight = Quantise(mHeldRight);
  for (int i = 0; i < frames; ++i) {
    bool take = true;
    if (mHold > 1.001) {
      double hold = mHold;
      if (mUneven > 0.001) {
        hold = std::max(1.0, hold + hold * mUneven * (2 * RandomUnit(mRandom) - 1));
      }
      mCounter += mFrame;
      take = mCounter >= hold - 1e-9;
      if (take) mCounter = std::max(0.0, mCounter - hold);
      if (mCounter > hold) mCounter = 0;
    }
    if (take) {
      heldLeft = Quantise(left[i]);
      heldRight = Quantise(right[i]);
    }
    left[i] = mMix * heldLeft + (1 - mMix) * left[i];
    right[i] = mMix * heldRight + (1 - mMix) * right[i];
  }
  mHeldLeft = heldLeft;
  mHeldRight = heldRight;
}

}  // namespace zarvine
