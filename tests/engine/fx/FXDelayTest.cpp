/*
 * Finds out where echoes land, how loud they are and whether changes under a running sound click.
 * Impulses show time and level to the exact frame. Sines show leaps, because a smooth wave has a
 * known largest step between two frames. The mix is at 100 wherever the output is judged, so only
 * echoes are heard. Many tests play several sounds through one pedal, whose lines and settings
 * carry over between them.
 */
#include "engine/fx/FXDelay.h"

#include <gtest/gtest.h>

#include "engine/fx/PlayPedal.h"
#include "support/AllocationCounter.h"

namespace zarvine {
namespace {

using D = FXDelay;

TEST(FXDelay, EchoesComeWhenTheyShould) {
  const Sound impulse = Impulse(60000);

  FXDelay mono;
  // No type is set, and both sides follow kTime1: 500 ms are 24000 frames. kTime2 differs so that
  // a side using it would show.
  Tune(mono, {{D::kTime1, 500}, {D::kTime2, 100}, {D::kFeedback, 50}, {D::kMix, 100}});
  Sound out = Play(mono, impulse);
  for (int side = 0; side < 2; ++side) {
    EXPECT_EQ(out.FirstSound(side), 24000);
    EXPECT_EQ(out.channels[size_t(side)][24000], 1);
    EXPECT_NEAR(out.channels[size_t(side)][48000], 0.5, 1e-5);
  }

  FXDelay stereo;
  Tune(stereo, {{D::kTime1, 500}, {D::kTime2, 100}, {D::kMix, 100}, {D::kType, D::kStereo}});
  out = Play(stereo, impulse);
  EXPECT_EQ(out.FirstSound(0), 24000);
  EXPECT_EQ(out.FirstSound(1), 4800);
}

TEST(FXDelay, FeedbackTakesTheWayOfItsType) {
  Sound left = Impulse(12000);
  // With only the left side sounding, the second echo tells where the feedback leads.
  left.channels[1][0] = 0;
  const struct {
    D::Type type;
    double second[2];  // echo of the left side's impulse
  } kWays[] = {{D::kStereo, {0.5, 0}},
               {D::kTape, {0.9 * std::tanh(1.1 * 0.3 * 0.5), 0}},
               {D::kMulti, {0.25, 0.25}}};
  for (const auto& way : kWays) {
    FXDelay delay;
    Tune(delay, {{D::kTime1, 100},
                 {D::kTime2, 100},
                 {D::kFeedback, 50},
                 {D::kMix, 100},
                 {D::kType, double(way.type)}});
    const Sound out = Play(delay, left);
    // The first echo hasn't been through the feedback yet, so it is the same for all types.
    EXPECT_EQ(out.channels[0][4800], 1) << way.type;
    for (size_t side = 0; side < 2; ++side) {
      EXPECT_NEAR(out.channels[side][9600], way.second[side], 1e-4) << way.type;
    }
  }
}

TEST(FXDelay, EchoesBounceWhereverTheirSoundStands) {
  FXDelay delay;
  for (const auto& [left, right] : {std::pair(1, 1), {1, 0}, {0, 1}}) {
    Tune(delay, {{D::kTime1, 100},
                 {D::kTime2, 100},
                 {D::kFeedback, 50},
                 {D::kMix, 100},
                 {D::kType, D::kPingPong}});
    // Long enough for the third echo at frame 14400.
    Sound sound = Silence(15000);
    sound.channels[0][0] = left;
    sound.channels[1][0] = right;
    const Sound out = Play(delay, sound);
    for (size_t echo : {1, 2, 3}) {
      // Odd echoes come from the left (0), even ones from the right (1).
      const size_t from = echo % 2 == 0, at = 4800 * echo;
      // Both sides are summed and halved each time: an impulse on both gives 1, 0.5, 0.25, on one
      // side 0.5, 0.25, 0.125.
      EXPECT_NEAR(out.channels[from][at], (left + right) * std::pow(0.5, echo), 1e-4);
      EXPECT_NEAR(out.channels[1 - from][at], 0, 1e-4);
    }
  }
  // Switched to under a sound, what enters the lines doesn't leap.
  delay.SetParam(D::kType, D::kMono);
  // 48000 frames are 100 whole periods, so the next sine joins on without a seam of its own.
  Play(delay, Sine(100, 48000));
  delay.SetParam(D::kType, D::kPingPong);
  const Sound after = Play(delay, Sine(100, 24000));
  for (int side = 0; side < 2; ++side) EXPECT_LT(after.SteepestStep(side), 0.05);
}

TEST(FXDelay, NoteValuesFollowTempoAndSwing) {
  constexpr double kQuarterMs = 907;  // where the knob says "1/4"
  FXDelay delay;
  Tune(delay, {{D::kTime1, kQuarterMs},
               {D::kTime2, kQuarterMs},
               {D::kSync, 1},
               {D::kMix, 100},
               {D::kType, D::kStereo}});
  // A beat is 24000 frames at 120 BPM, and "1/4" is a quarter of it.
  EXPECT_EQ(Play(delay, Impulse(10000)).FirstSound(), 6000);  // 120 BPM

  // After a pause nothing glides from the old tempo to the new one.
  delay.Clear();
  delay.SetTempo(150, false);
  // At 150 BPM a beat is 19200 frames, a quarter of it 4800.
  EXPECT_EQ(Play(delay, Impulse(10000)).FirstSound(), 4800);

  // A start of the transport takes the new tempo without a glide.
  delay.Init(kRate);
  delay.SetSwing(1);
  delay.SetTempo(60, true);
  const Sound out = Play(delay, Impulse(20000));
  EXPECT_EQ(out.FirstSound(0, 0.01), 15960);  // 1.33 and 0.67 of 12000
  EXPECT_EQ(out.FirstSound(1, 0.01), 8040);
}

TEST(FXDelay, EchoesKeepTheirTrebleAtAnyRate) {
  for (double rate : {44100, 48000, 88200}) {
    FXDelay delay;
    Tune(delay, {{D::kTime1, 313}, {D::kFeedback, 100}, {D::kMix, 100}}, rate);
    const Sound out = Play(delay, Impulse(int(2 * rate)));
    for (int echo : {1, 2, 5}) {  // one sample each
      // The time is rounded to whole frames, 13803 at 44.1 kHz. A line that read between two
      // samples would smear the impulse and lower it with every round, as the feedback is 100.
      const int at = echo * int(std::lround(0.313 * rate));
      EXPECT_NEAR(out.channels[0][size_t(at)], 1, 1e-4) << rate;
    }
  }
}

TEST(FXDelay, BassKeepsItsLevelAndPlace) {
  FXDelay delay;
  Tune(delay, {{D::kTime1, 100}, {D::kFeedback, 100}, {D::kMix, 100}});  // three periods
  Sound in = Sine(30, 4800);
  // Pads the three periods with silence, which leaves room for 39 echoes.
  for (auto& channel : in.channels) channel.resize(40 * 4800);
  const Sound out = Play(delay, in);
  for (size_t i = 0; i < 4800; ++i) {
    // ASSERT stops at the first bad frame instead of reporting thousands.
    ASSERT_NEAR(out.channels[0][4800 + i], in.channels[0][i], 0.2) << i;
    // The first echo may differ a little from the input, but from the ninth to the last the loop
    // must neither lose nor shift anything.
    ASSERT_NEAR(out.channels[0][39 * 4800 + i], out.channels[0][9 * 4800 + i], 1e-3) << i;
  }
}

TEST(FXDelay, LongTimesFitAtHighRates) {
  FXDelay delay;
  Tune(delay, {{D::kTime1, 2000}, {D::kMix, 100}}, 192000);
  EXPECT_EQ(Play(delay, Impulse(400000)).FirstSound(), 384000);

  // 32 beats are more than the line holds: the echoes stay on the beat.
  Tune(delay, {{D::kTime1, 1}, {D::kSync, 1}});
  // 32 beats would be 768000 frames. The echo comes after 4 beats instead, an eighth of that.
  EXPECT_EQ(Play(delay, Impulse(140000)).FirstSound(), 4 * 24000);
}

TEST(FXDelay, TurnedUpUnderASoundItsEchoesDontClick) {
  FXDelay delay;
  Tune(delay, {{D::kTime1, 50}, {D::kFeedback, 90}, {D::kMix, 0}});
  // 4920 frames are 10.25 periods, so the mix opens at the top of the wave, where a hard start
  // would leap the furthest.
  Play(delay, Sine(100, 4920));
  delay.SetParam(D::kMix, 100);
  Sound sine = Sine(100, 4920 + 20000);
  for (auto& side : sine.channels) side.erase(side.begin(), side.begin() + 4920);
  EXPECT_LT(Play(delay, sine).SteepestStep(), 0.1);
}

TEST(FXDelay, ASongThatStartsAtAnotherTempoDoesntClick) {
  FXDelay delay;
  Tune(delay, {{D::kTime1, 907}, {D::kSync, 1}, {D::kFeedback, 50}, {D::kMix, 100}});
  Play(delay, Sine(100, 48000));
  // The echo time goes from 6000 frames to about 8276, which is another place in the wave, so a
  // bare jump would be heard as a step.
  delay.SetTempo(87, true);
  EXPECT_LT(Play(delay, Sine(100, 24000)).SteepestStep(), 0.05);
}

// Gliding from one time to the other would play the echoes many times as fast.
TEST(FXDelay, SwitchesDontMakeEchoesSqueal) {
  for (const PedalSetting& choice : {PedalSetting{D::kType, D::kStereo}, {D::kSync, 1}}) {
    FXDelay delay;
    Tune(delay, {{D::kTime1, 500}, {D::kTime2, 2000}, {D::kMix, 100}});
    // Longer than the 96000 frames of kTime2, so the line is filled as far back as either time
    // reaches.
    Play(delay, Sine(100, 100000));
    delay.SetParam(choice.param, choice.value);
    const Sound out = Play(delay, Sine(100, 9600));
    // At its normal speed the sine moves by at most 0.013 per frame, so 0.05 is passed when an
    // echo plays about four times as fast.
    for (int side = 0; side < 2; ++side) EXPECT_LT(out.SteepestStep(side), 0.05) << choice.param;
  }
}

TEST(FXDelay, InitAtTheSameRateIsCheap) {
  FXDelay delay;
  Tune(delay, {{D::kMix, 100}});
  Play(delay, Impulse(48000));
  const AllocationCounter counter;
  delay.Init(kRate);
  // Has to come before the next Play, which allocates for its own sounds.
  EXPECT_EQ(counter.Allocations(), 0);
  // Keeping the memory must not keep the echoes: the line is silent again after Init.
  EXPECT_EQ(Play(delay, Silence(48000)).Peak(), 0);
}

}  // namespace
}  // namespace zarvine
