#include "dsp/VocoderBands.h"

#include <algorithm>
#include <cmath>

namespace zarvine {

void BandFilters::Silence() {
  for (int channel = 0; channel < 2; ++channel) {
    std::fill_n(z1[channel], kBandGroups, BandLanes{});
    std::fill_n(z2[channel], kBandGroups, BandLanes{});
  }
}

void VocoderBands::SetBandCount(int count) {
  count = std::clamp(count, kMinVocoderBands, kMaxVocoderBands);
  if (count == mBandCount) return;
  mBandCount = count;
  mConfigured = false;
}

// Small errors of the rate don't matter.
bool VocoderBands::IsConfiguredFor(double sampleRate) const {
  return mConfigured && std::abs(sampleRate - mSampleRate) <= 1;
}

void VocoderBands::Configure(double sampleRate) {
  mBandCount = std::clamp(mBandCount, kMinVocoderBands, kMaxVocoderBands);
  const double range = std::min(0.45 * sampleRate, 12000.0) / 100;
  const double ratio = std::pow(range, 1.0 / (mBandCount - 1));  // of neighbouring bands
  mQ = std::sqrt(ratio) / (ratio - 1);
  for (int band = 0; band < mBandCount; ++band) {
    mCentres[band] = 100 * std::pow(range, double(band) / (mBandCount - 1));
  }
  mSampleRate = sampleRate;
  mFactor = 0;
  mFilters.Silence();  // they may become any other band
  mConfigured = true;
}

bool VocoderBands::Tune(double factor, double sampleRate) {
  constexpr double kLeap = 1.5;
  if (!IsConfiguredFor(sampleRate)) Configure(sampleRate);
  if (factor == mFactor) return false;
  const bool leaps = mFactor > 0 && std::max(factor / mFactor, mFactor / factor) > kLeap;
  if (leaps) mFilters.Silence();
  mFactor = factor;
  for (int band = 0; band < Groups() * kBandLanes; ++band) {
    double b0 = 0, a1 = 0, a2 = 0;  // the last group's unused lanes stay silent
    if (band < mBandCount) {
      const double centre = std::max(1.0, std::min(factor * mCentres[band], 0.495 * mSampleRate));
      const double w = centre * 6.28318530717958 / mSampleRate;
      const double alpha = std::sin(w) / (2 * mQ);
      const double scale = 1 / (1 + alpha);
      b0 = alpha * scale;
      a1 = -2 * std::cos(w) * scale;
      a2 = (1 - alpha) * scale;
    }
    const int group = band / kBandLanes, lane = band % kBandLanes;
    mFilters.b0[group][lane] = b0;
    mFilters.a1[group][lane] = a1;
    mFilters.a2[group][lane] = a2;
  }
  return leaps;
}

void VocoderEnvelopes::Resize(int frames) {
  if (frames <= mFrames) return;
  mPages = ZeroPages(size_t(frames) * 2 * kBandGroups * sizeof(BandLanes));
  mFrames = frames;
}

}  // namespace zarvine
