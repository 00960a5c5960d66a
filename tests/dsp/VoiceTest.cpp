// Single notes: pitch, level, start and end.
#include "dsp/Voice.h"

#include <gtest/gtest.h>

#include "support/TestOscillator.h"

using namespace zarvine;

// One second is held, then the release is rendered 64 frames at a time until the voice is free.
TEST(Voice, PlaysItsKeyAtItsLevelAndEnds) {
  TestOscillator osc;
  const Voice& voice = osc.Play(69);
  osc.Render(48000);
  EXPECT_NEAR(osc.sound.Frequency(0, 24000), 440, 0.01);
  EXPECT_NEAR(osc.sound.Peak(0, 24000), 0.35, 0.0035);
  EXPECT_EQ(osc.sound.channels[0], osc.sound.channels[1]);

  osc.Release();
  while (voice.GetBusy() && osc.sound.Frames() < 100000) osc.Render(64);
  // A release of 0.40 s is 19200 frames, here give or take 960.
  EXPECT_NEAR(osc.sound.Frames() - 48000, 0.40 * 48000, 0.02 * 48000);
  EXPECT_EQ(voice.closingFadeCount, -1);
  EXPECT_EQ(voice.lastKey, -1);
}
