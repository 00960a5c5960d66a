/*
 * Measures that noise keeps its loudness below 1 kHz when the sample rate doubles or quadruples.
 */
#include "dsp/Waveforms.h"

#include <gtest/gtest.h>

#include "support/Sound.h"

namespace zarvine {
namespace {

TEST(WaveReader, NoiseIsAsLoudAtAnyRate) {
  const auto heard = [](double rate) {
    uint32_t random = 1;
    const WaveReader wave{nullptr, false, random, NoiseLevel(rate)};
    Sound sound{rate, {std::vector<double>(size_t(2 * rate))}};
    double low = 0;  // what lies below 1 kHz
    for (double& x : sound.channels[0]) {
      // A one-pole low pass, whose factor 2π · 1000 / rate falls from 0.13 at 48 kHz to 0.03 at
      // 192 kHz.
      low += 2 * M_PI * 1000 / rate * (wave.Read(kWaveNoise, 0, 0.5) - low);
      x = low;
    }
    return sound.Rms();
  };
  EXPECT_NEAR(heard(96000) / heard(48000), 1, 0.1);
  EXPECT_NEAR(heard(192000) / heard(48000), 1, 0.1);
}

}  // namespace
}  // namespace zarvine
