/*
 * Plays constant levels through the pedal, so that its gain can be read straight from the output,
 * first once it has settled and then on its way there.
 */
#include "engine/fx/FXCompressor.h"

#include <gtest/gtest.h>

#include "engine/fx/PlayPedal.h"

namespace zarvine {
namespace {

Sound Steady(double level, int frames) {
  Sound sound = Silence(frames);
  for (auto& channel : sound.channels) std::fill(channel.begin(), channel.end(), level);
  return sound;
}

TEST(FXCompressor, TurnsDownWhatIsAboveTheThreshold) {
  FXCompressor compressor;
  Tune(compressor,
       {{FXCompressor::kThreshold, -20}, {FXCompressor::kRatio, 4}, {FXCompressor::kMix, 100}});
  // 20 dB above the threshold leave it as 5.
  EXPECT_NEAR(Decibels(Play(compressor, Steady(1, 48000)).channels[0].back()), -15, 0.01);
  // 0.05 is -26 dB, below the threshold, so it comes out as it went in once the gain has
  // recovered.
  EXPECT_NEAR(Play(compressor, Steady(0.05, 96000)).channels[0].back(), 0.05, 1e-9);

  Play(compressor, Steady(1, 48000));
  compressor.SetParam(FXCompressor::kRatio, 1);
  const std::vector<double> let = Play(compressor, Steady(1, 24000)).channels[0];
  EXPECT_NEAR(Decibels(let[0]), -15, 0.1);  // the gain follows the knob softly
  EXPECT_NEAR(let.back(), 1, 1e-9);
}

TEST(FXCompressor, FollowsWithinItsTimes) {
  FXCompressor compressor;
  Tune(compressor, {{FXCompressor::kThreshold, -60},
                    {FXCompressor::kRatio, 20},
                    {FXCompressor::kAttack, 100},
                    {FXCompressor::kRelease, 1000},
                    {FXCompressor::kMix, 100}});
  // The gain goes with the envelope to the power of 1 / 20 - 1.
  const auto envelope = [](double gain) { return std::pow(gain, 1 / (1.0 / 20 - 1)) / 1000; };
  const Sound rising = Play(compressor, Steady(1, 48000));
  // 100 ms are 4800 frames, one time constant.
  EXPECT_NEAR(envelope(rising.channels[0][4799]), 1 - std::exp(-1), 0.001);
  const Sound falling = Play(compressor, Steady(0.01, 48000));
  // Dividing by the input leaves the gain. Falling from 1 towards 0.01, the envelope would reach
  // 0.01 + 0.99 * 0.368 = 0.374 after one second, within the tolerance.
  EXPECT_NEAR(envelope(falling.channels[0][47999] / 0.01), std::exp(-1), 0.01);
}

}  // namespace
}  // namespace zarvine
