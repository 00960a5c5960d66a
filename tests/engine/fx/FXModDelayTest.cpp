/*
 * Checks the phaser, flanger and chorus, which share the parameters of FXModDelay. Impulses show
 * where the delays lie, sines show how the pitch bends and whether a change clicks, and noise
 * compares the loudness of different numbers of voices. Several tests play whole periods, so that
 * one Play joins the next without a jump of its own.
 */
#include "engine/fx/FXModDelay.h"

#include <gtest/gtest.h>

#include "dsp/Xorshift.h"
#include "engine/fx/PlayPedal.h"

namespace zarvine {
namespace {

using M = FXModDelay;

TEST(FXModDelay, EachKindSwingsAroundItsDelay) {
  FXPhaser phaser;
  Tune(phaser, {{M::kMix, 100}});
  EXPECT_EQ(Play(phaser, Impulse(1000)).FirstSound(), 10);

  FXFlanger flanger;
  Tune(flanger, {{M::kMix, 100}, {M::kFeedback, 50}});
  const Sound echoes = Play(flanger, Impulse(1000));
  // 240 frames are 5 ms. The feedback of 50 sends half of that echo around again, which arrives at
  // 480 with 0.5.
  EXPECT_EQ(echoes.FirstSound(), 240);
  EXPECT_NEAR(echoes.channels[0][480], 0.5, 1e-3);

  FXChorus chorus;
  Tune(chorus, {{M::kChorusDelay, 20}, {M::kChorusMix, 100}, {M::kChorusVoices, 8}});
  EXPECT_EQ(Play(chorus, Impulse(2000)).FirstSound(), 960);
}

// A moving delay bends the pitch: by 1 ms * 2 pi * 1 Hz * 10 for a chorus at full depth.
TEST(FXModDelay, DepthAndRateBendThePitch) {
  FXChorus chorus;
  Tune(chorus,
       {{M::kChorusRate, 1}, {M::kChorusDepth, 100}, {M::kChorusDelay, 20}, {M::kChorusMix, 100}});
  const Sound out = Play(chorus, Sine(1000, 96000));
  const double bend = 0.010 * 2 * M_PI * 1000;                  // Hz
  // The window lies around frame 48000, one full cycle of the 1 Hz swing; the bend of about 63 Hz
  // gives 937 Hz here and 1063 Hz in the next.
  EXPECT_NEAR(out.Frequency(0, 47000, 49000), 1000 - bend, 2);  // the delay grows fastest
  EXPECT_NEAR(out.Frequency(0, 71000, 73000), 1000 + bend, 2);  // and shrinks half a cycle later
}

// The deepest swing of a short chorus would reach into the future; what it must not do is bring
// back the oldest sound of its line.
TEST(FXModDelay, ShortDelaysStayShort) {
  FXChorus chorus;
  Tune(chorus,
       {{M::kChorusRate, 10}, {M::kChorusDepth, 100}, {M::kChorusDelay, 1}, {M::kChorusMix, 100}});
  Sound in = Sine(1000, 48000);
  for (auto& channel : in.channels) std::fill(channel.begin() + 2000, channel.end(), 0);
  EXPECT_LT(Play(chorus, in).Peak(0, 2000 + 600), 1e-9);
}

TEST(FXModDelay, FullFeedbackDiesAway) {
  FXFlanger flanger;
  Tune(flanger, {{M::kMix, 100}, {M::kFeedback, 100}, {M::kDepth, 0}});
  // Each echo therefore meets the next in step, which builds up the loudest sound the feedback has
  // to get rid of.
  Play(flanger, Sine(200, 48000));  // five milliseconds are a period
  EXPECT_LT(Play(flanger, Silence(4 * 48000)).Peak(0, 3 * 48000), 0.01);
}

TEST(FXModDelay, EveryNumberOfVoicesIsOfItsOwnAndEquallyLoud) {
  Sound in = Silence(96000);
  uint32_t random = 1;
  for (auto& channel : in.channels) {
    // The generator runs on from the first channel into the second, so left and right get
    // different noise.
    for (double& x : channel) x = RandomUnit(random) - 0.5;
  }
  const auto play = [&](int voices) {
    FXChorus chorus;
    Tune(chorus, {{M::kChorusDepth, 50}, {M::kChorusVoices, double(voices)}, {M::kChorusMix, 100}});
    return Play(chorus, in);
  };
  const Sound two = play(2);
  Sound before = two;
  for (int voices : {1, 3, 4, 5, 6, 7, 8}) {
    const Sound out = play(voices);
    EXPECT_NE(out.channels[1], before.channels[1]) << voices;
    EXPECT_NEAR(Decibels(out.Rms(0, 9600) / two.Rms(0, 9600)), 0, 0.5) << voices;
    before = out;
  }
}

TEST(FXModDelay, AnotherNumberOfVoicesDoesntClick) {
  FXChorus chorus;
  Tune(chorus, {{M::kChorusDepth, 50}, {M::kChorusMix, 100}});
  Play(chorus, Sine(100, 48000));
  for (int voices : {8, 3, 1, 2}) {
    chorus.SetParam(M::kChorusVoices, voices);
    EXPECT_LT(Play(chorus, Sine(100, 9600)).SharpestBend(), 1e-3) << voices;
  }
}

TEST(FXModDelay, ADelayThatIsTurnedGlides) {
  FXChorus chorus;
  Tune(chorus, {{M::kChorusDelay, 10}, {M::kChorusMix, 100}});
  const Sound in = Sine(375, 512);  // four periods
  double last = 0, largest = 0;
  for (int block = 0; block < 100; ++block) {
    chorus.SetParam(M::kChorusDelay, 10 + 0.2 * block);
    const Sound out = Play(chorus, in);
    for (double x : out.channels[0]) {
      // The first three blocks are left out, as the sound only comes in after 10 ms. The sine
      // itself moves by at most 0.05 a frame, while a delay that jumped by 0.2 ms, or 9.6 frames,
      // could make a step of about 0.47.
      if (block > 2) largest = std::max(largest, std::abs(x - last));
      last = x;
    }
  }
  EXPECT_LT(largest, 0.1);
}

}  // namespace
}  // namespace zarvine
