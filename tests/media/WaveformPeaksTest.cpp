#include "media/WaveformPeaks.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <limits>
#include <random>

namespace zarvine {
namespace {

std::vector<float> Noise(int count) {
  std::mt19937 random(1);
  std::vector<float> samples(static_cast<size_t>(count));
  for (float& s : samples) s = std::uniform_real_distribution<float>(-1, 1)(random);
  return samples;
}

TEST(WaveformPeaks, AnswersLikeAPlainScan) {
  for (int count : {1, 64, 65, 300, 200 * 64}) {
    const auto samples = Noise(count);
    const WaveformPeaks peaks(samples);
    std::mt19937 random(2);
    for (int i = 0; i < 500; ++i) {
      const int first = int(random() % unsigned(count)),
                last = first + 1 + int(random() % unsigned(count - first));
      const auto [min, max] = std::minmax_element(samples.begin() + first, samples.begin() + last);
      const PeakRange range = peaks.QueryRange(samples, first, last);
      ASSERT_EQ(range.min, *min) << count << ": " << first << ".." << last;
      ASSERT_EQ(range.max, *max);
    }
    EXPECT_EQ(peaks.QueryRange(samples, -5, count + 5).max,
              *std::max_element(samples.begin(), samples.end()));
    EXPECT_EQ(peaks.QueryRange(samples, count, count + 5).max, 0);
  }
  EXPECT_EQ(WaveformPeaks({}).QueryRange({}, 0, 10).min, 0);
}

TEST(WaveformPeaks, PassesOverWhatIsNoNumberAndScansOtherSamples) {
  std::vector<float> samples(100, 0.25f);
  samples[50] = std::numeric_limits<float>::quiet_NaN();
  const WaveformPeaks peaks(samples);
  EXPECT_EQ(peaks.QueryRange(samples, 0, 100).max, 0.25f);
  EXPECT_EQ(peaks.QueryRange(std::vector<float>(130, 0.5f), 0, 130).max, 0.5f);
}

TEST(WaveformPeaks, DrawsColumnsOfTheView) {
  std::vector<float> ramp(1000);
  for (size_t i = 0; i < ramp.size(); ++i) ramp[i] = float(i);
  const WaveformPeaks peaks(ramp);
  const auto plain = peaks.Draw(ramp, {.columns = 10, .subSamples = 2});
  ASSERT_EQ(plain.size(), 10u);
  EXPECT_EQ(plain[3].min, 325);  // the mean of 300 and 350
  EXPECT_EQ(plain[3].max, 374);
  EXPECT_EQ(peaks.Draw(ramp, {.columns = 10, .reversed = true})[0].min, 900);
  // The middle of the sample stands at 0.3 of the view.
  EXPECT_EQ(peaks.Draw(ramp, {.columns = 10, .warpCentre = 0.3})[3].min, 500);
  // Closer than a sample a column there is still one in each.
  EXPECT_EQ(peaks.Draw(ramp, {.columns = 100, .start = 0.5, .end = 0.51})[99].max, 509);
  EXPECT_EQ(peaks.Draw(ramp, {.columns = 0}).size(), 1u);
}

TEST(WaveformPeaks, KeepsTheLastTwoViews) {
  const auto samples = Noise(1000);
  const WaveformPeaks peaks(samples);
  const auto* a = &peaks.Draw(samples, {.columns = 10});
  const auto* b = &peaks.Draw(samples, {.columns = 20});
  EXPECT_NE(a, b);
  EXPECT_EQ(&peaks.Draw(samples, {.columns = 10}), a);
  EXPECT_EQ(&peaks.Draw(samples, {.columns = 30}), a);
  EXPECT_EQ(&peaks.Draw(samples, {.columns = 20}), b);
}

}  // namespace
}  // namespace zarvine
