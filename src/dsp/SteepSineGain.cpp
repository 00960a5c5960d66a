#include "dsp/SteepSineGain.h"

#include <algorithm>
#include <cmath>

#include "dsp/BandEdges.h"
#include "dsp/MultiModeFilter.h"

namespace zarvine {

double SteepSineGain::Compute() const {
  const double rate = mSampleRate / FilterTurns(mSampleRate);
  const auto warp = [&](double hz) {
    return std::tan(M_PI * std::clamp(hz, 0.0, 0.49 * rate) / rate);
  };
  const auto ratio = [](double a, double b) { return a / std::max(b, 1e-15); };
  const double sine = warp(mFrequency);
  if (mType == kFilterBandPass) {
    double low, high;
    GetBandEdges(mCutoff, mResonance, mSampleRate, low, high);
    return 0.5625 * SteepLowpassGain(ratio(sine, warp(high))) *
           SteepLowpassGain(ratio(warp(low), sine));
  }
  const double away = (mFrequency - mCutoff) / std::max(2.0, 0.01 * mCutoff);
  const double peak = 1 + 12 * mResonance * std::exp(-0.5 * away * away);
  const double edge = warp(mCutoff);
  return 0.75 * peak *
         SteepLowpassGain(mType == kFilterLowPass ? ratio(sine, edge) : ratio(edge, sine));
}

}  // namespace zarvine
