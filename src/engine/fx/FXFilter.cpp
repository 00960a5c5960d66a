#include "engine/fx/FXFilter.h"

#include <algorithm>
#include <cmath>
#include <initializer_list>

#include "dsp/BandEdges.h"
#include "dsp/ResonanceLimit.h"

namespace zarvine {

namespace {
constexpr int kPiece = 64;
}

void FXFilter::Init(double sampleRate) {
  mSampleRate = sampleRate;
  mBandCutoff = -1;
  Clear();
}

void FXFilter::ClearSound() {
  for (MultiModeFilter* filter : {&mLeft, &mRight, &mLowEdgeLeft, &mLowEdgeRight}) filter->Reset();
  mCutoffNow = mCutoff;
  mResonanceNow = mResonance;
  mInputs[0] = mInputs[1] = {};
  mEntering = 0;
  mIsNew = false;
}

void FXFilter::SetParam(int index, double value) {
  const int type = mType, style = mStyle;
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
  // What one kind of filter has left would burst out of another.
  if (type == mType && style == mStyle) return;
  for (MultiModeFilter* filter : {&mLeft, &mRight, &mLowEdgeLeft, &mLowEdgeRight}) filter->Reset();
  mIsNew = true;
}

void FXFilter::Render(double* left, double* right, int frames) {
  if (mIsNew && frames > 0) {
    mInputs[0] = mInputs[1] = {};
    mInputs[0].Resume(left[0]);
    mInputs[1].Resume(right[0]);
    mIsNew = false;
  }
  const double fall = SoftInput::Fall(mSampleRate);
  const int type = mType + kFilterLowPass;
  if (mStyle == kFilterNinetyDegrees && type == kFilterBandPass)
    return RenderSteepBand(left, right, frames, fall);
  // Both sides run in step, like two voices.
  FilterGroup group;
  group.voices = 2;
  group.type = type;
  group.style = mStyle;
  group.oversampling = mOversampling;
  group.sampleRate = mSampleRate;
  group.left[0] = group.right[0] = &mLeft;
  group.left[1] = group.right[1] = &mRight;
  for (int count; frames > 0; frames -= count, left += count, right += count) {
    count = std::min(kPiece, frames);
    FilterGroupFrame cutoff[kPiece], resonance[kPiece], sound[kPiece];
    group.steady = FollowKnobs(count, cutoff, resonance);
    if (mMix < kLeastMix) continue;
    for (int i = 0; i < count; ++i) {
      sound[i][0] = left[i];
      sound[i][1] = right[i];
    }
    for (int side = 0; side < 2; ++side)
      for (int i = 0; i < count && !mInputs[side].IsOver(); ++i)
        sound[i][side] = mInputs[side].Next(sound[i][side], fall);
    group.Process(sound, nullptr, cutoff, resonance, count);
    double wet[2][kPiece];
    for (int side = 0; side < 2; ++side)
      for (int i = 0; i < count; ++i) wet[side][i] = sound[i][side];
    LimitResonance(left, right, resonance, group.steady, wet[0], wet[1], count);
    for (int i = 0; i < count; ++i) {
      left[i] = (1 - mMix) * left[i] + mMix * wet[0][i];
      right[i] = (1 - mMix) * right[i] + mMix * wet[1][i];
    }
  }
}

// `left` and `right` are what entered.
void FXFilter::LimitResonance(const double* left, const double* right,
                              const FilterGroupFrame* resonance, bool steady, double* wetLeft,
                              double* wetRight, int frames) {
  EnteringLevel level;
  level.Follow(left, right, frames, mSampleRate, mEntering);
  if (steady && resonance[0][0] == 0) return;
  if (!MayBendResonance(wetLeft, frames) && !MayBendResonance(wetRight, frames)) return;
  double entering[kPiece], amount[kPiece];
  level.Find(entering, frames);
  for (int i = 0; i < frames; ++i) amount[i] = resonance[steady ? 0 : i][0];
  for (double* wet : {wetLeft, wetRight}) BendResonance(wet, entering, amount, mStyle, frames);
}

// Moves cutoff and resonance on by one frame; false: they are there.
bool FXFilter::FollowKnobs() {
  const double cutoff = mCutoffNow, resonance = mResonanceNow;
  mCutoffNow += 0.1 * (mCutoff - mCutoffNow);
  mResonanceNow += 0.1 * (mResonance - mResonanceNow);
  return mCutoffNow != cutoff || mResonanceNow != resonance;
}

// True: the first values hold for all frames, and the others are not filled in.
bool FXFilter::FollowKnobs(int frames, FilterGroupFrame* cutoff, FilterGroupFrame* resonance) {
  for (int i = 0; i < frames; ++i) {
    if (!FollowKnobs() && i == 1) return true;
    double hz = mCutoffNow, q = mResonanceNow;
    MultiModeFilter::PrepareStyle(mStyle, mSampleRate, hz, q);
    cutoff[i][0] = cutoff[i][1] = hz;
    resonance[i][0] = resonance[i][1] = q;
  }
  return frames == 1;
}

// A high-pass and a low-pass at the band's edges.
void FXFilter::RenderSteepBand(double* left, double* right, int frames, double fall) {
  for (int i = 0; i < frames; ++i) {
    FollowKnobs();
    if (mMix < kLeastMix) continue;

    double cutoff = mCutoffNow, resonance = mResonanceNow;
    MultiModeFilter::PrepareStyle(mStyle, mSampleRate, cutoff, resonance);
    double wetLeft = mInputs[0].Next(left[i], fall), wetRight = mInputs[1].Next(right[i], fall);
    if (cutoff != mBandCutoff || resonance != mBandWidth) {
      GetBandEdges(cutoff, resonance, mSampleRate, mLowHz, mHighHz);
      mBandCutoff = cutoff;
      mBandWidth = resonance;
    }
    MultiModeFilter::ProcessStereo(mLowEdgeLeft, mLowEdgeRight, wetLeft, wetRight, wetLeft,
                                   wetRight, kFilterHighPass, mStyle, mLowHz, 0, mSampleRate,
                                   nullptr, mOversampling);
    MultiModeFilter::ProcessStereo(mLeft, mRight, wetLeft, wetRight, wetLeft, wetRight,
                                   kFilterLowPass, mStyle, mHighHz, 0, mSampleRate, nullptr,
                                   mOversampling);
    left[i] = (1 - mMix) * left[i] + mMix * wetLeft;
    right[i] = (1 - mMix) * right[i] + mMix * wetRight;
  }
}

}  // namespace zarvine
