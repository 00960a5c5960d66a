#pragma once

#include "dsp/FilterGroup.h"
#include "dsp/SoftInput.h"
#include "engine/fx/FXBase.h"

namespace zarvine {

// The voices' filter as a pedal.
class FXFilter : public FXBase {
 public:
  enum Param { kCutoff, kResonance, kType, kStyle, kMix };  // Hz, %, LP BP HP, FilterStyle, %

  void Init(double sampleRate) override;
  void SetParam(int index, double value) override;
  void SetOversampling(int factor) override { mOversampling = factor < 2 ? 1 : factor; }

 protected:
  void Render(double* left, double* right, int frames) override;
  void ClearSound() override;

 private:
  bool FollowKnobs();
  bool FollowKnobs(int frames, FilterGroupFrame* cutoff, FilterGroupFrame* resonance);
  void RenderSteepBand(double* left, double* right, int frames, double fall);
  void LimitResonance(const double* left, const double* right, const FilterGroupFrame* resonance,
                      bool steady, double* wetLeft, double* wetRight, int frames);

  double mSampleRate = 44100;
  double mCutoff = 2000, mResonance = 0;
  int mType = 0, mStyle = 0;
  int mOversampling = 2;

  double mCutoffNow = 2000, mResonanceNow = 0;  // follow within a few samples, against clicks
  double mEntering = 0;                         // how high what enters has come lately
  SoftInput mInputs[2];
  bool mIsNew = false;  // another kind of filter takes over: a step in what comes in would ring
  MultiModeFilter mLeft, mRight;
  MultiModeFilter mLowEdgeLeft, mLowEdgeRight;  // the high-passes of a "90DEG" band-pass
  double mBandCutoff = -1, mBandWidth = -1;     // what the edges were worked out for
  double mLowHz = 0, mHighHz = 0;
};

}  // namespace zarvine
