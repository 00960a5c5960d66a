#include "framework/shell/InputRing.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>
#include <vector>

namespace iplug {
namespace {

struct Devices {
  double drift;       // how much faster the input's clock runs, as a part of its speed
  int written, read;  // frames at once
};

// A tone on its way through two devices of 48 kHz, which never keep quite the same time.
std::vector<double> Play(double frequency, const Devices& devices, int seconds) {
  InputRing ring(1, 1, 48000, SampleFormat::Float64);
  std::vector<double> written(size_t(devices.written)), heard, block(size_t(devices.read));
  int64_t frame = 0;
  while (heard.size() < size_t(seconds) * 48000) {
    const double now = double(heard.size() + block.size()) * (1 + devices.drift);
    while (double(frame + devices.written) < now) {
      for (double& sample : written)
        sample = std::sin(2 * std::numbers::pi * frequency * double(frame++) / 48000);
      ring.Write(written.data(), devices.written);
    }
    ring.Read(block.data(), devices.read, 48000);
    heard.insert(heard.end(), block.begin(), block.end());
  }
  return heard;
}

TEST(InputRing, HasNoGapsWhileTheDevicesClocksDriftApart) {
  for (const double drift : {-1e-3, -1e-4, 1e-4, 1e-3}) {
    for (const auto& [written, read] : {std::pair{512, 256}, {32, 4096}, {4096, 32}}) {
      const std::vector<double> heard = Play(100, {drift, written, read}, 20);
      double largest = 0;
      for (size_t i = 24000; i < heard.size(); ++i) {
        largest = std::max(largest, std::abs(heard[i] - heard[i - 1]));
      }
      // 0.013 of the wave itself
      EXPECT_LT(largest, 0.014) << drift << ", " << written << " to " << read;
    }
  }
}

TEST(InputRing, KeepsTheTrebleEven) {
  const std::vector<double> heard = Play(12000, {1e-4, 512, 256}, 10);
  double least = 1, most = 0;
  for (size_t start = 48000; start + 480 <= heard.size(); start += 480) {
    double power = 0;
    for (size_t i = start; i < start + 480; ++i) power += heard[i] * heard[i] / 480;
    least = std::min(least, power);
    most = std::max(most, power);
  }
  EXPECT_NEAR(least, 0.5, 0.01);
  EXPECT_NEAR(most, 0.5, 0.01);
}

}  // namespace
}  // namespace iplug
