#include "plugin/AudioFifo.h"

#include <gtest/gtest.h>

#include <numeric>
#include <thread>

namespace zarvine {
namespace {

std::vector<float> Ramp(int count, int first = 1) {
  std::vector<float> ramp(static_cast<size_t>(count));
  std::iota(ramp.begin(), ramp.end(), float(first));
  return ramp;
}

TEST(AudioFifo, AFullRingForgetsItsOldestFrames) {
  AudioFifo fifo;
  std::vector<float> left(5, 9), right(5, 9);
  fifo.PopStereo(left.data(), right.data(), 5);
  EXPECT_EQ(left, std::vector<float>(5, 0)) << "idle";
  std::vector<float> all;
  EXPECT_EQ(fifo.Drain(all), 0u);

  fifo.Resize(4);
  fifo.Push(Ramp(6).data(), nullptr, 6, 4);
  fifo.PopStereo(left.data(), right.data(), 5);
  EXPECT_EQ(left, (std::vector<float>{3, 4, 5, 6, 0}));
  EXPECT_EQ(right, left);

  fifo.Push(Ramp(3).data(), nullptr, 3, 2);
  fifo.PopStereo(left.data(), right.data(), 3);
  EXPECT_EQ(left, (std::vector<float>{2, 3, 0, 6, 0})) << "only two were to be kept";
  fifo.Push(Ramp(3).data(), nullptr, 3, 4);
  fifo.Clear();
  EXPECT_EQ(fifo.Drain(all), 0u);
}

TEST(AudioFifo, DrainsInPortionsWithMarkers) {
  AudioFifo fifo;
  fifo.Resize(48000);
  const std::vector<float> ramp = Ramp(40000);
  fifo.Push(ramp.data(), ramp.data(), 40000, 48000);
  std::vector<float> sound, markers;
  EXPECT_EQ(fifo.Drain(sound), 32768u);
  EXPECT_EQ(sound[1], 1);
  EXPECT_EQ(fifo.Drain(sound, &markers), 7232u);
  EXPECT_EQ(sound.back(), 40000);
  EXPECT_EQ(markers.back(), -1);
  EXPECT_EQ(fifo.Drain(sound), 0u);

  const double block[5] = {};
  EXPECT_TRUE(fifo.PushBlock(block, nullptr, 5, 0.2f, 0.4f, true));
  EXPECT_TRUE(fifo.PushBlock(nullptr, nullptr, 1, 0.2f, 1.5f, true));
  EXPECT_EQ(fifo.Drain(sound, &markers), 6u);
  for (int i = 0; i < 5; ++i) EXPECT_NEAR(markers[size_t(i)], 0.2 + 0.05 * i, 1e-6);
  EXPECT_FLOAT_EQ(markers[5], 0.2f);
}

// Whatever the writer overtakes is missing, never mixed.
TEST(AudioFifo, FramesStayWholeWhileBothSidesWork) {
  AudioFifo fifo;
  fifo.Resize(256);
  std::thread writer([&] {
    for (int n = 1; n < 200'000; n += 64) fifo.Push(Ramp(64, n).data(), nullptr, 64, 256);
  });
  float last = 0;
  std::vector<float> sound;
  for (int i = 0; i < 3000 || last == 0; ++i) {
    const size_t count = fifo.Drain(sound);
    for (size_t k = 0; k < count; ++k) {
      ASSERT_GT(sound[2 * k], last);
      ASSERT_EQ(sound[2 * k], sound[2 * k + 1]);
      last = sound[2 * k];
    }
  }
  writer.join();
}

}  // namespace
}  // namespace zarvine
