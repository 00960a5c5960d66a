#include "engine/ZarvineDSP.h"

#include <gtest/gtest.h>

#include <cmath>

#include "support/TestEngine.h"

namespace zarvine {
namespace {

TEST(ZarvineDSP, Key69SoundsAt440HertzUntilItsReleaseHasPassed) {
  TestEngine synth;
  synth.On(69);
  const Sound sound = synth.Render(96000);
  EXPECT_NEAR(sound.Frequency(0, 48000), 440, 0.05);
  EXPECT_NEAR(sound.Peak(0, 48000), 0.35, 0.0035);
  EXPECT_EQ(sound.channels[0], sound.channels[1]);

  synth.Off(69);
  int frames = 0;
  while (synth.engine.AreVoicesActive() && frames < 96000) {
    synth.Render(256);
    frames += 256;
  }
  EXPECT_NEAR(frames / 48000.0, 0.4, 0.02);
}

}  // namespace
}  // namespace zarvine
