/*
 * Checks what the ring gives back: the mean of the channels through ReadLatest and the highest
 * magnitude through PeakSince. The fixture wraps writing and reading, and a test has to activate
 * the ring before it takes anything.
 */
#include "spectrometer/SpectrumRingBuffer.h"

#include <gtest/gtest.h>

#include <cmath>
#include <memory>
#include <vector>

namespace zarvine {
namespace {

constexpr uint64_t kNow = ~uint64_t(0);

class SpectrumRing : public testing::Test {
 protected:
  void Write(std::vector<double> left, std::vector<double> right = {}) {
    double* channels[] = {left.data(), right.data()};
    ring->Write(channels, right.empty() ? 1 : 2, int(left.size()));
  }
  std::vector<float> Latest(size_t count, uint64_t end = kNow) const {
    // Filled with 9 so that a place ReadLatest left untouched would show.
    std::vector<float> out(count, 9);
    ring->ReadLatest(out.data(), count, end);
    return out;
  }
  std::unique_ptr<SpectrumRingBuffer> ring = std::make_unique<SpectrumRingBuffer>();
};

TEST_F(SpectrumRing, TakesNothingWhileInactive) {
  Write({1, 2});
  EXPECT_EQ(ring->FramesWritten(), 0u);
  EXPECT_EQ(Latest(2), (std::vector<float>{0, 0}));
  ring->Activate();
  Write({1, 2});
  ring->Deactivate();
  ring->Activate();
  EXPECT_EQ(Latest(2), (std::vector<float>{0, 0})) << "older than the activation";
  EXPECT_EQ(ring->PeakSince(0, kNow), 0);
}

TEST_F(SpectrumRing, KeepsTheMeanAndThePeakOfTheFirstTwoChannels) {
  ring->Activate();
  // The means are 0.375 and -0.5, and NAN becomes 0. The peak is 2, from the left channel alone
  // and without its sign.
  Write({0.5, -2, NAN}, {0.25, 1, 0});
  EXPECT_EQ(Latest(5), (std::vector<float>{0, 0, 0.375f, -0.5f, 0}));
  EXPECT_EQ(Latest(2, 1), (std::vector<float>{0, 0.375f}));
  EXPECT_EQ(ring->PeakSince(0, kNow), 2);
  EXPECT_EQ(ring->PeakSince(0, 1), 0.5f);
  Write({-3});
  EXPECT_EQ(Latest(1), (std::vector<float>{-3}));
}

TEST_F(SpectrumRing, GivesAtMostItsSize) {
  ring->Activate();
  Write(std::vector<double>(40'000, 1));
  const std::vector<float> latest = Latest(40'000);
  // Index 7232 is the oldest frame still kept.
  EXPECT_EQ(latest[40'000 - 32'768], 1);
  EXPECT_EQ(latest[40'000 - 32'769], 0);
}

}  // namespace
}  // namespace zarvine
