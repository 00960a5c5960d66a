#include "engine/fx/FXEq.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <utility>

#include "dsp/FrameMath.h"

namespace zarvine {

namespace {
using Sides = double __attribute__((vector_size(16)));  // left and right
}  // namespace

void FXEq::Init(double sampleRate) {
  mSampleRate = sampleRate;
  UpdateSections();
  Clear();
}

void FXEq::ClearSound() {
  std::memset(mPast, 0, sizeof(mPast));
  std::copy_n(mWanted, 3, mSections);
  mMoves = false;
}

void FXEq::SetParam(int index, double value) {
  if (index == kMix) {
    mMix = value / 100;
    return;
  }
  if (index == kSlope) {
    mSlope = value;
  } else if (index >= kLow && index <= kHigh) {
    mGainDb[index - kLow] = value;
  }
  UpdateSections();
}

// The customary biquads for equalisers: two shelves around a bell.
void FXEq::UpdateSections() {
  constexpr double kHz[3] = {100, 1000, 5000};
  const double q = 0.707 * mSlope + 0.707;
  for (int i = 0; i < 3; ++i) {
    const double gain = std::pow(10, mGainDb[i] / 40);
    // A band above half the rate would have no stable filter.
    const double angle = 2 * M_PI * std::min(kHz[i] / mSampleRate, 0.45);
    const double alpha = std::sin(angle) / (2 * q);
    double a0, a1, a2, b0, b1, b2;
    if (i == 1) {
      a0 = 1 + alpha / gain;
      a1 = b1 = -2 * std::cos(angle);
      a2 = 1 - alpha / gain;
      b0 = 1 + alpha * gain;
      b2 = 1 - alpha * gain;
    } else {
      const double side = i == 0 ? 1 : -1;  // the high shelf is the low one mirrored
      const double c = side * std::cos(angle);
      const double root = 2 * std::sqrt(gain) * alpha;
      a0 = (gain + 1) + (gain - 1) * c + root;
      a1 = -2 * side * ((gain - 1) + (gain + 1) * c);
      a2 = (gain + 1) + (gain - 1) * c - root;
      b0 = gain * ((gain + 1) - (gain - 1) * c + root);
      b1 = 2 * side * gain * ((gain - 1) - (gain + 1) * c);
      b2 = gain * ((gain + 1) - (gain - 1) * c - root);
    }
    Section& section = mWanted[i];
    section.b0 = b0 / a0;
    section.b1 = b1 / a0;
    section.b2 = b2 / a0;
    section.a1 = a1 / a0;
    section.a2 = a2 / a0;
  }
  mMoves = true;
}

// Gains that jumped would click. What lies between two stable filters is stable, too.
void FXEq::MoveSections() {
  // Low shelves hang on tiny differences.
  constexpr double kArrived = 1e-13;
  mMoves = false;
  for (int i = 0; i < 3; ++i) {
    for (double Section::*part :
         {&Section::b0, &Section::b1, &Section::b2, &Section::a1, &Section::a2}) {
      double& now = mSections[i].*part;
      const double way = mWanted[i].*part - now;
      now = std::abs(way) < kArrived ? mWanted[i].*part : now + kGainPart * way;
      mMoves |= way != 0;
    }
  }
}

// With the mix at 0 the filters go on, so that they don't start with a bump when it is turned up.
void FXEq::Render(double* left, double* right, int frames) {
  if (std::exchange(mJumps, false)) std::copy_n(mWanted, 3, mSections);
  for (; frames > 0 && mMoves; --frames) {
    MoveSections();
    Filter(left++, right++, 1);
  }
  if (frames > 0) Filter(left, right, frames);
}

void FXEq::Filter(double* left, double* right, int frames) {
  Sides past[4][2];
  std::memcpy(past, mPast, sizeof(past));
  const double mix = mMix;
  for (int i = 0; i < frames; ++i) {
    const Sides dry = {left[i], right[i]};
    Sides x = dry;
    for (int k = 0; k < 3; ++k) {
      const Section& s = mSections[k];
      // The newest result comes last: it alone is waited for.
      const Sides y = s.b0 * x + s.b1 * past[k][0] + s.b2 * past[k][1] - s.a2 * past[k + 1][1] -
                      s.a1 * past[k + 1][0];
      past[k][1] = past[k][0];
      past[k][0] = x;
      x = y;
    }
    past[3][1] = past[3][0];
    past[3][0] = x;
    const Sides out = (1 - mix) * dry + mix * x;
    left[i] = out[0];
    right[i] = out[1];
  }
  std::memcpy(mPast, past, sizeof(past));
}

}  // namespace zarvine
