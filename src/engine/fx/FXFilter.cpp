#include "engine/fx/FXFilter.h"

#include <cmath>
#include <initializer_list>

#include "dsp/BandEdges.h"

namespace zarvine {

void FXFilter::Init(double sampleRate) {
  mSampleRate = sampleRate;
  mBandCutoff = -1;
  Clear();
}

void FXFilter::Clear() {
  for (MultiModeFilter* filter : {&mLeft, &mRight, &mLowEdgeLeft, &mLowEdgeRight}) filter->Reset();
  mMono = true;
  mCutoffNow = mCutoff;
  mResonanceNow = mResonance;
}

void FXFilter::SetParam(int index, double value) {
  switch (index) {
    case kCutoff:
      mCutoff = value;
      break;
    case kResonance:
      mResonance = value / 100;
      break;
    case kType:
      mType = int(std::lround(value));
      break;
    case kStyle:
      mStyle = int(std::lround(value));
      break;
    case kMix:
      mMix = value / 100;
      break;
  }
}

void FXFilter::Render(double* left, double* right, int frames) {
  const int type = mType + kFilterLowPass;
  const bool band = mStyle == kFilterNinetyDegrees && type == kFilterBandPass;
  for (int i = 0; i < frames; ++i) {
    mCutoffNow += 0.1 * (mCutoff - mCutoffNow);
    mResonanceNow += 0.1 * (mResonance - mResonanceNow);
    if (mMix < kLeastMix) continue;

    double cutoff = mCutoffNow, resonance = mResonanceNow;
    MultiModeFilter::PrepareStyle(mStyle, mSampleRate, cutoff, resonance);
    double wetLeft, wetRight;
    if (band) {
      if (cutoff != mBandCutoff || resonance != mBandWidth) {
        GetBandEdges(cutoff, resonance, mSampleRate, mLowHz, mHighHz);
        mBandCutoff = cutoff;
        mBandWidth = resonance;
      }
      MultiModeFilter::ProcessStereo(mLowEdgeLeft, mLowEdgeRight, left[i], right[i], wetLeft,
                                     wetRight, kFilterHighPass, mStyle, mLowHz, 0, mSampleRate,
                                     nullptr, mOversampling);
      MultiModeFilter::ProcessStereo(mLeft, mRight, wetLeft, wetRight, wetLeft, wetRight,
                                     kFilterLowPass, mStyle, mHighHz, 0, mSampleRate, nullptr,
                                     mOversampling);
    } else {
      MultiModeFilter::ProcessStereo(mLeft, mRight, left[i], right[i], wetLeft, wetRight, type,
                                     mStyle, cutoff, resonance, mSampleRate, &mMono, mOversampling);
    }
    left[i] = (1 - mMix) * left[i] + mMix * wetLeft;
    right[i] = (1 - mMix) * right[i] + mMix * wetRight;
  }
}

}  // namespace zarvine
