#include "spectrometer/SpectrumAnalyzer.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <numeric>

#include "spectrometer/FrequencyAxis.h"

namespace zarvine {

namespace {

// A sum of cosines, but for the bell. By the number in the settings.
struct AnalysisWindow {
  const char* shortName;
  double cosines[5];  // of 0, 1, 2 ... periods in the frame
};
constexpr AnalysisWindow kWindows[kAnalysisWindows] = {
    {"B/H", {0.35875, -0.48829, 0.14128, -0.01168}},
    {"Hann", {0.5, -0.5}},
    {"Hamming", {0.54, -0.46}},
    {"Flat", {0.21557895, -0.41663158, 0.277263158, -0.083578947, 0.006947368}},
    {"Gaussian", {}},
    {"Rect", {1}},
};
constexpr int kGaussian = 4;

double WindowAt(int window, double x) {  // x from 0 to 1
  if (window == kGaussian) {
    constexpr double kSpread = 0.4;  // standard deviation in halves of the frame
    const double away = (2 * x - 1) / kSpread;
    return std::exp(-away * away / 2);
  }
  double sum = 0;
  for (int i = 0; i < 5; ++i) {
    sum += kWindows[window].cosines[i] * std::cos(2 * std::numbers::pi * i * x);
  }
  return sum;
}

constexpr float kSilence = 1e-12f;  // as a power, -120 dB

float ToDb(float power) { return 10 * std::log10(power); }

}  // namespace

const char* GetWindowShortName(int window) { return kWindows[window].shortName; }

SpectrumAnalyzer::SpectrumAnalyzer(const SpectrometerSettings& settings, double sampleRate,
                                   int rows)
    : mFft(settings.fftSize),
      mBinWidth(float(sampleRate / settings.fftSize)),
      mFloor(settings.gating),
      mWindow(size_t(settings.fftSize)),
      mWindowed(mWindow.size()),
      mRe(mWindow.size() / 2 + 1),
      mIm(mRe.size()),
      mPower(mRe.size()),
      mRows(size_t(rows)) {
  // Scaled so that each bin reads the amplitude of its sine.
  std::vector<double> window(mWindow.size());
  for (size_t i = 0; i < window.size(); ++i) {
    window[i] = WindowAt(settings.window, double(i) / double(window.size() - 1));
  }
  const double sum = std::accumulate(window.begin(), window.end(), 0.0);
  for (size_t i = 0; i < window.size(); ++i) mWindow[i] = float(2 * window[i] / sum);

  const FrequencyAxis axis(sampleRate, settings.logCurve);
  const int highest = settings.fftSize / 2;
  const auto binAt = [&](float row) {  // with its fraction
    return axis.FrequencyAt(std::clamp(row / float(rows - 1), 0.0f, 1.0f)) / mBinWidth;
  };
  for (int r = 0; r < rows; ++r) {
    RowBand& band = mRows[size_t(r)];
    band.first = std::clamp(int(binAt(float(r) - 0.5f)), 0, highest);
    band.last = std::clamp(int(binAt(float(r) + 0.5f)), band.first, highest);
    band.fraction = std::clamp(binAt(float(r)) - float(band.first), 0.0f, 1.0f);
  }
}

SpectrumAnalyzer::Peak SpectrumAnalyzer::Analyze(const float* samples, float* brightness) {
  for (size_t i = 0; i < mWindow.size(); ++i) mWindowed[i] = samples[i] * mWindow[i];
  mFft.ForwardReal(mWindowed.data(), mRe.data(), mIm.data());
  for (size_t i = 0; i < mPower.size(); ++i) mPower[i] = mRe[i] * mRe[i] + mIm[i] * mIm[i];
  for (const RowBand& band : mRows) {
    *brightness++ = std::clamp((LevelOf(band) - mFloor) / -mFloor, 0.0f, 1.0f);
  }
  return FindPeak();
}

// Between two bins the level is mixed; a row of several has the power of all.
float SpectrumAnalyzer::LevelOf(const RowBand& band) const {
  if (band.last <= band.first + 1) {
    const auto level = [&](int bin) {
      return ToDb(
          std::max(mPower[size_t(std::min(bin, int(mPower.size()) - 1))], kSilence * kSilence));
    };
    const float low = level(band.first);
    return low + band.fraction * (level(band.first + 1) - low);
  }
  float power = kSilence;
  for (int bin = band.first; bin <= band.last; ++bin) power += mPower[size_t(bin)];
  return ToDb(power);
}

// A parabola through the strongest bin and its neighbours tells where the top lies between them.
SpectrumAnalyzer::Peak SpectrumAnalyzer::FindPeak() const {
  const auto top = std::max_element(mPower.begin() + 1, mPower.end());
  if (*top <= kSilence) return {};
  const auto bin = float(top - mPower.begin());
  const float middle = ToDb(*top);
  if (top + 1 == mPower.end()) return {bin * mBinWidth, middle};
  const float below = ToDb(std::max(top[-1], kSilence * kSilence));
  const float above = ToDb(std::max(top[1], kSilence * kSilence));
  const float bend = below - 2 * middle + above;
  if (std::fabs(bend) <= 1e-6f) return {bin * mBinWidth, middle};
  const float shift = std::clamp((below - above) / (2 * bend), -0.5f, 0.5f);
  return {(bin + shift) * mBinWidth, middle - (below - above) * shift / 4};
}

}  // namespace zarvine
