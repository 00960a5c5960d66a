/*
 * Feeds computed sines to the analyzer and the painter and compares the peak, the brightest row
 * and the pixels with what the frequency axis and the amplitude predict. Rows of brightness count
 * from the bottom, rows of a slice from the top, so the tests convert between the two. The last
 * tests check how settings are brought into range and how the palettes run.
 */
#include "spectrometer/SpectrumPainter.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>

#include "spectrometer/FrequencyAxis.h"

namespace zarvine {
namespace {

constexpr double kRate = 48000;

// Analyze gets a bare pointer without a length, so the sound is made exactly fftSize samples long.
std::vector<float> Sine(const SpectrometerSettings& settings, double hz, double amplitude) {
  std::vector<float> samples(size_t(settings.fftSize));
  for (size_t i = 0; i < samples.size(); ++i) {
    samples[i] = float(amplitude * std::sin(2 * std::numbers::pi * hz / kRate * double(i)));
  }
  return samples;
}

// The middle of the brightest rows, counted from the bottom.
float BrightestRow(const std::vector<float>& brightness) {
  // Several rows can share the highest value, and their mean is taken: rows 578, 579 and 580 give
  // 579. The vector must not be empty, since the result of max_element is read at once.
  const float most = *std::max_element(brightness.begin(), brightness.end());
  float sum = 0, count = 0;
  for (size_t row = 0; row < brightness.size(); ++row) {
    if (brightness[row] < most) continue;
    sum += float(row);
    ++count;
  }
  return sum / count;
}

TEST(SpectrumAnalyzer, ReadsASineInEveryWindowAndSize) {
  for (int window = 0; window < kAnalysisWindows; ++window) {
    for (const int size : {512, 4096, 8192}) {
      const SpectrometerSettings settings{.window = window, .fftSize = size};
      SpectrumAnalyzer analyzer(settings, kRate, 1024);
      std::vector<float> brightness(1024);
      // For 512 samples this is 7968.75 Hz, for 8192 about 498 Hz.
      const double hz = kRate / size * 85;  // in the middle of a bin
      const auto [peakHz, dB] = analyzer.Analyze(Sine(settings, hz, 0.5).data(), brightness.data());
      SCOPED_TRACE(std::string(GetWindowShortName(window)) + " " + std::to_string(size));
      EXPECT_NEAR(peakHz, hz, hz * 1e-4);
      EXPECT_NEAR(dB, -6.02, 0.1);
      const float expected = FrequencyAxis(kRate, 1).PositionOf(float(hz)) * 1023;
      EXPECT_NEAR(BrightestRow(brightness), expected, 1.5);
    }
  }
}

TEST(SpectrumAnalyzer, DrawsATonesRowBrightest) {
  const SpectrometerSettings settings;
  SpectrumAnalyzer analyzer(settings, kRate, 1024);
  std::vector<float> brightness(1024);
  analyzer.Analyze(Sine(settings, 996.09, 0.5).data(), brightness.data());
  EXPECT_EQ(BrightestRow(brightness), 579);
}

// With 4096 samples the bins lie 11.72 Hz apart, so a tolerance of half a hertz holds only if the
// peak is placed between them.
TEST(SpectrumAnalyzer, FindsFrequenciesBetweenBinsAndNoneInSilence) {
  const SpectrometerSettings settings;
  SpectrumAnalyzer analyzer(settings, kRate, 1024);
  std::vector<float> brightness(1024);
  for (const double hz : {100.0, 440.0, 1234.5, 15000.0}) {
    const auto peak = analyzer.Analyze(Sine(settings, hz, 1).data(), brightness.data());
    EXPECT_NEAR(peak.hz, hz, 0.5);
    EXPECT_NEAR(peak.dB, 0, 0.1);
  }
  const auto peak = analyzer.Analyze(std::vector<float>(4096).data(), brightness.data());
  EXPECT_EQ(peak.hz, 0);
  EXPECT_EQ(peak.dB, -120);
  EXPECT_EQ(brightness, std::vector<float>(1024));
}

// Whatever the curve: where a tone shines, the axis names its frequency.
TEST(SpectrumAnalyzer, PutsTonesWhereTheAxisSaysTheyAre) {
  for (const float curve : {0.2f, 0.6f, 1.0f, 1.7f, 3.0f}) {
    const SpectrometerSettings settings{.fftSize = 8192, .logCurve = curve};
    SpectrumAnalyzer analyzer(settings, kRate, 1024);
    std::vector<float> brightness(1024);
    analyzer.Analyze(Sine(settings, 440, 0.5).data(), brightness.data());
    const FrequencyAxis axis(kRate, curve);
    EXPECT_NEAR(BrightestRow(brightness), axis.PositionOf(440) * 1023, 1.5) << curve;
    EXPECT_NEAR(axis.FrequencyAt(axis.PositionOf(440)), 440, 0.1) << curve;
  }
}

TEST(SpectrumPainter, GlidesFromOneAnalysisToTheNext) {
  const SpectrometerSettings settings{.resolution = 2048};
  SpectrumPainter painter(settings, kRate);
  // The painter keeps the last analysis from call to call, so the order of these calls is part of
  // the test. The row is 1023 - 579 = 444 from the top, and the alpha is the highest byte of a
  // pixel.
  const auto alphas = [&](double amplitude) {  // along the row of the sine
    SpectrumSlice slice;
    painter.Paint(Sine(settings, 996.09, amplitude).data(), slice);
    EXPECT_EQ(slice.width, 4);
    EXPECT_EQ(slice.height, 1024);
    std::vector<int> row;
    for (size_t i = 0; i < 4; ++i) {
      row.push_back(int(slice.pixels[(1023 - 579) * 4 + i] >> 24));
    }
    return row;
  };
  const std::vector<int> quiet = alphas(0.001);
  EXPECT_EQ(quiet, std::vector(4, quiet[0]));  // nothing came before
  const std::vector<int> louder = alphas(0.02);
  EXPECT_GT(louder[0], quiet[0]);
  // The columns climb from the old analysis to the new one. The last has arrived there, which the
  // repeat below confirms: all four then equal louder[3].
  for (size_t i = 1; i < 4; ++i) EXPECT_GT(louder[i], louder[i - 1]);
  EXPECT_EQ(alphas(0.02), std::vector(4, louder[3]));
}

TEST(SpectrometerSettings, TakeTheNearestThatThereIs) {
  const auto size = [](int wanted) { return WithinRanges({.fftSize = wanted}).fftSize; };
  // Between two sizes the larger one is expected, even where the smaller is closer: 3000 becomes
  // 4096, not 2048. Values beyond the ends become 512 or 8192.
  for (const auto& [wanted, got] : {std::pair(0, 512), {512, 512}, {3000, 4096}, {9999, 8192}}) {
    EXPECT_EQ(size(wanted), got);
  }
  const auto columns = [](int wanted) { return WithinRanges({.resolution = wanted}).resolution; };
  for (const auto& [wanted, got] : {std::pair(100, 512), {600, 1024}, {1025, 2048}}) {
    EXPECT_EQ(columns(wanted), got);
  }
  EXPECT_EQ(WithinRanges({.fps = 45}).fps, 60);
  EXPECT_EQ(WithinRanges({.fps = 0, .opacity = 1.5f}).opacity, 1);
}

TEST(SpectrumColours, GrowFromNothingToWhite) {
  for (int palette = 0; palette < kSpectrumPalettes; ++palette) {
    const SpectrumColours colours = MakeSpectrumColours(palette);
    EXPECT_EQ(colours.front(), 0u);
    EXPECT_EQ(colours.back(), 0xFFFFFFFF);
    // The alpha may stay level from one entry to the next but must not fall, or a louder sound
    // could look fainter.
    for (size_t i = 1; i < colours.size(); ++i) {
      ASSERT_GE(colours[i] >> 24, colours[i - 1] >> 24) << palette << " at " << i;
    }
  }
}

}  // namespace
}  // namespace zarvine
