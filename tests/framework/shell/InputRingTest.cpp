#include "framework/shell/InputRing.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>
#include <vector>

namespace iplug {
namespace {

// Two devices of one rate never keep quite the same time.
TEST(InputRing, HasNoGapsWhileTheDevicesClocksDriftApart) {
  constexpr int kWritten = 512, kRead = 256;
  for (const double drift : {-2e-4, 2e-4}) {
    InputRing ring(1, 1, 48000, SampleFormat::Float64);
    std::vector<double> written(kWritten), heard(kRead);
    int64_t frame = 0;
    double last = 0, largest = 0;
    for (int64_t block = 1; block < 60 * 48000 / kRead; ++block) {
      while (double(frame + kWritten) < double(block * kRead) * (1 + drift)) {
        for (double& sample : written)
          sample = std::sin(2 * std::numbers::pi * 100 * double(frame++) / 48000);
        ring.Write(written.data(), kWritten);
      }
      ring.Read(heard.data(), kRead, 48000);
      for (const double sample : heard) {
        const double step = std::abs(sample - std::exchange(last, sample));
        if (block > 10) largest = std::max(largest, step);
      }
    }
    EXPECT_LT(largest, 0.02) << drift;  // 0.013 of the wave itself
  }
}

}  // namespace
}  // namespace iplug
