#include "plugin/LiveWaveformRing.h"

#include <gtest/gtest.h>

#include <cmath>
#include <memory>
#include <thread>
#include <vector>

namespace zarvine {
namespace {

TEST(LiveWaveformRing, PacksFramesAndPlacesMarkers) {
  const auto ring = std::make_unique<LiveWaveformRing>();
  const double samples[] = {0, 1.5, -1.5, NAN, 0.5};
  ring->WriteDoubles(samples, nullptr, 5, NAN, 5, 6);
  const uint32_t packed[] = {32767, 65534, 0, 32767, 49151};
  for (uint64_t i = 0; i < 5; ++i) EXPECT_EQ(ring->Packed(i), packed[i] | packed[i] << 16) << i;
  EXPECT_EQ(ring->Speed(), 1);
  EXPECT_EQ(ring->MarkerA(), 0);
  EXPECT_EQ(ring->MarkerB(), -1);

  const std::vector<float> left(70'000, 1), right(70'000, 0);
  ring->Write(left.data(), right.data(), 70'000, 100, 0, -1);
  EXPECT_EQ(ring->FramesWritten(), 70'005u);
  EXPECT_EQ(ring->Packed(70'004) & 0xffff, 49151u);
  EXPECT_EQ(ring->Speed(), 20);
  EXPECT_EQ(ring->MarkerA(), 70'005);
  ring->Write(nullptr, nullptr, 1, 0, -1, -1);
  EXPECT_EQ(ring->Packed(70'005) & 0xffff, 32767u);
  EXPECT_FLOAT_EQ(ring->Speed(), 0.05f);
}

TEST(LiveWaveformRing, ReadersSeeOnlyWholeWrites) {
  const auto ring = std::make_unique<LiveWaveformRing>();
  std::atomic<bool> done{false};
  std::thread writer([&] {
    for (int n = 1; n < 20'000; ++n) {
      const std::vector<double> block(32, n % 100 / 100.0);
      ring->WriteDoubles(block.data(), nullptr, 32, float(n % 100) / 10 + 1, -1, -1);
    }
    done = true;
  });
  while (!done) {
    uint32_t first = 0, last = 0;
    float gain = 1;
    ring->Read([&](const LiveWaveformRing& r) {
      const uint64_t end = r.FramesWritten();
      if (end < 32) return;
      first = r.Packed(end - 32);
      last = r.Packed(end - 1);
      gain = r.Speed();
    });
    ASSERT_EQ(first, last);
    ASSERT_NEAR(first ? (int(first & 0xffff) - 32767) / 32767.0 : 0, (gain - 1) / 10, 1e-3);
  }
  writer.join();
}

}  // namespace
}  // namespace zarvine
