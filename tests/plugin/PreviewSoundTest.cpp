#include "plugin/PreviewSound.h"

#include <gtest/gtest.h>

#include <cmath>

namespace zarvine {
namespace {

TEST(PreviewSound, PlaysOnceAtItsOwnPitchAndStops) {
  PreviewSound preview;
  std::vector<double> left(16), right(16);
  preview.Render(left.data(), right.data(), 16, 48000);
  EXPECT_EQ(left[0], 0) << "nothing to play";

  preview.samples = std::make_unique<std::vector<float>>(std::vector<float>{0, 1, 2, 3, 4, 5});
  preview.sampleRate = 24000;
  preview.currentFrame = 0;
  preview.Render(left.data(), right.data(), 5, 48000);
  for (int i = 0; i < 5; ++i) EXPECT_NEAR(left[size_t(i)], 0.7 * i / 2, 1e-6) << i;
  EXPECT_EQ(preview.currentFrame, 2);
  preview.Render(left.data() + 5, nullptr, 11, 48000);
  EXPECT_NEAR(left[11], 0.7 * 5, 1e-6);
  EXPECT_EQ(preview.currentFrame, -1);
  std::vector<double> after(1000);
  preview.Render(after.data(), nullptr, 1000, 48000);
  EXPECT_EQ(after[999], 0);

  preview.channels = 2;
  preview.endFrame = 2;
  preview.currentFrame = 1;
  preview.sampleRate = 0;
  std::fill(left.begin(), left.end(), 0);
  std::fill(right.begin(), right.end(), 0);
  preview.Render(left.data(), right.data(), 16, 48000);
  EXPECT_NEAR(left[0], 0.7 * 2, 1e-6);
  EXPECT_NEAR(right[0], 0.7 * 3, 1e-6);
}

TEST(PreviewSound, NeitherStopsNorJumpsWithAClick) {
  PreviewSound preview;
  std::vector<float> wave(48000);
  for (size_t i = 0; i < wave.size(); ++i) wave[i] = float(std::cos(0.02 * double(i)));
  const auto before = preview.Start(std::make_unique<const std::vector<float>>(wave), 1, 0, 0, 1);
  std::vector<double> heard(6000);
  for (int block = 0; block < 6; ++block) {
    if (block == 2) preview.Move(0.50123, 1, true);
    if (block == 4) preview.Stop();
    preview.Render(heard.data() + 1000 * block, nullptr, 1000, 48000);
  }
  EXPECT_NEAR(heard[0], 0.7, 1e-6) << "its attack stays";
  double jump = 0;
  for (size_t i = 1; i < heard.size(); ++i) {
    jump = std::max(jump, std::abs(heard[i] - heard[i - 1]));
  }
  EXPECT_LT(jump, 0.03);
}

TEST(PreviewSound, StartsWithTheWantedPart) {
  const struct {
    double from, to;
    int first, end;
  } cases[] = {{0, 1, 0, 10}, {0.8, 0.25, 2, 8}, {0.5, 0.5, 5, 6}, {1, 1, 9, 10}, {-3, 7, 0, 10}};
  PreviewSound preview;
  for (const auto& c : cases) {
    const auto before = preview.Start(
        std::make_unique<const std::vector<float>>(std::vector<float>(21)), 2, 48000, c.from, c.to);
    EXPECT_EQ(preview.currentFrame, c.first);
    EXPECT_EQ(preview.endFrame, c.end);
  }
  const auto refused = preview.Start(std::make_unique<const std::vector<float>>(), 2, 48000, 0, 1);
  EXPECT_EQ(preview.currentFrame, -1);
}

}  // namespace
}  // namespace zarvine
