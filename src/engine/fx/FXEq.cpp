#include "engine/fx/FXEq.h"

#include <algorithm>
#include <cmath>

namespace zarvine {

void FXEq::Init(double sampleRate) {
  mSampleRate = sampleRate;
  UpdateSections();
  Clear();
}

void FXEq::Clear() {
  for (Section& section : mSections) {
    section.past[0] = section.past[1] = {};
  }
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
    Section& section = mSections[i];
    section.b0 = b0 / a0;
    section.b1 = b1 / a0;
    section.b2 = b2 / a0;
    section.a1 = a1 / a0;
    section.a2 = a2 / a0;
  }
}

// With the mix at 0 the filters go on, so that they don't start with a bump when it is turned up.
void FXEq::Render(double* left, double* right, int frames) {
  Section sections[3] = {mSections[0], mSections[1], mSections[2]};
  for (int i = 0; i < frames; ++i) {
    double x[2] = {left[i], right[i]};
    for (Section& s : sections) {
      for (int c = 0; c < 2; ++c) {
        // The past is kept as sound, so that new gains don't make it jump.
        Past& past = s.past[c];
        const double in = x[c], y = s.b0 * in + s.b1 * past.in1 + s.b2 * past.in2 -
                                    s.a1 * past.out1 - s.a2 * past.out2;
        past = {in, past.in1, y, past.out1};
        x[c] = y;
      }
    }
    left[i] = (1 - mMix) * left[i] + mMix * x[0];
    right[i] = (1 - mMix) * right[i] + mMix * x[1];
  }
  for (int i = 0; i < 3; ++i) mSections[i] = sections[i];
}

}  // namespace zarvine
