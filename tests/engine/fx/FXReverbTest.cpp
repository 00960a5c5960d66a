/*
 * Tests the reverb's tail, pre-delay, width and shimmer, and what happens when its knobs are
 * turned while it sounds. A small turn of the size leaves the tail alone, while another type or a
 * clearly different size fades the old room out first. Several tests play the same sound in
 * buffers of different sizes, since changes have to be timed by frames and not by calls of
 * Process. The reverb keeps its tail between Plays, so the order of Play and SetParam matters
 * throughout.
 */
#include "engine/fx/FXReverb.h"

#include <gtest/gtest.h>

#include "engine/fx/PlayPedal.h"
#include "support/AllocationCounter.h"

namespace zarvine {
namespace {

using R = FXReverb;

TEST(FXReverb, TailFallsBy60DecibelsInItsDecay) {
  for (double seconds : {0.5, 2.0}) {
    FXReverb reverb;
    Tune(reverb, {{R::kDecay, seconds}, {R::kDamp, 0}, {R::kMix, 100}});
    const Sound out = Play(reverb, Impulse(int(kRate * 1.5 * seconds)));
    const int window = 4800, early = 9600, late = early + int(kRate * seconds);
    const double fall =
        Decibels(out.Rms(0, early, early + window) / out.Rms(0, late, late + window));
    EXPECT_NEAR(fall, 60, 8) << seconds;
  }
}

TEST(FXReverb, OnlyAnotherRoomEndsTheTail) {
  FXReverb reverb;
  Tune(reverb, {{R::kSize, 3}, {R::kMix, 100}});
  const auto tail = [&] { return Play(reverb, Silence(480)).Rms(); };
  Play(reverb, Sine(440, 24000));
  // Counts from here on, so that turning the knobs is shown to need no memory. The step from 3 to
  // 3.05 is small enough to keep the room, unlike the one to 3.2 below.
  const AllocationCounter counter;
  reverb.SetParam(R::kDecay, 1);
  reverb.SetParam(R::kSize, 3.05);
  reverb.SetParam(R::kType, R::kHall);
  EXPECT_EQ(counter.Allocations(), 0);
  EXPECT_GT(tail(), 1e-4);

  for (const PedalSetting& room :
       {PedalSetting{R::kSize, 3.2}, PedalSetting{R::kType, R::kPlate}}) {
    Play(reverb, Sine(440, 24000));
    const AllocationCounter during;
    reverb.SetParam(room.param, room.value);
    EXPECT_EQ(during.Allocations(), 0);
    const Sound end = Play(reverb, Silence(480));  // it fades out
    EXPECT_GT(end.Rms(0, 0, 100), 1e-4);
    // The last ten of the 480 frames are nearly silent, and the next Play must be exactly zero:
    // the old room's tail may not come back in the new one.
    EXPECT_LT(end.Peak(0, 470), 1e-3 * end.Peak());
    EXPECT_EQ(tail(), 0);
  }
}

TEST(FXReverb, AnotherRoomBeginsAtTheSameFrameInAllBufferSizes) {
  const auto play = [](int buffer) {
    FXReverb reverb;
    Tune(reverb, {{R::kMix, 100}});
    Play(reverb, Sine(440, 9600));
    reverb.SetParam(R::kType, R::kPlate);
    return Play(reverb, Sine(440, 9600), buffer).channels[0];
  };
  const std::vector<double> usual = play(64);
  // 100 is no multiple of 64, so the buffers' borders fall at other frames than in the usual run.
  for (int buffer : {1, 100}) {
    const std::vector<double> other = play(buffer);
    for (size_t i = 0; i < usual.size(); ++i) ASSERT_NEAR(other[i], usual[i], 1e-9) << buffer;
  }
}

TEST(FXReverb, PreDelayGlidesAlikeInAllBufferSizes) {
  const auto play = [](int buffer) {
    FXReverb reverb;
    Tune(reverb, {{R::kMix, 100}});
    Play(reverb, Sine(440, 9600));
    std::vector<double> out;
    for (int step = 1; step <= 20; ++step) {
      // The knob moves every 500 frames in both runs; only the number of Process calls in between
      // differs, one against 500.
      reverb.SetParam(R::kPreDelay, 5 * step);
      const Sound part = Play(reverb, Sine(440, 500), buffer);
      out.insert(out.end(), part.channels[0].begin(), part.channels[0].end());
    }
    return out;
  };
  const std::vector<double> usual = play(500), other = play(1);
  for (size_t i = 0; i < usual.size(); ++i) ASSERT_NEAR(other[i], usual[i], 1e-9) << i;
}

// As another preset does.
TEST(FXReverb, AnotherRoomLeavesAMixThatGlidesAlone) {
  FXReverb reverb;
  Tune(reverb, {{R::kMix, 30}});
  Play(reverb, Sine(100, 9600));
  reverb.SetParam(R::kType, R::kPlate);
  reverb.SetParam(R::kMix, 50);
  // The sine moves by at most 0.013 a frame. A mix that jumped by 20 percent along with the room
  // would take up to 0.2 off the dry sound at once.
  EXPECT_LT(Play(reverb, Sine(100, 9600)).SteepestStep(), 0.02);
}

TEST(FXReverb, SoundsWhileItsSizeIsTurned) {
  FXReverb reverb;
  Tune(reverb, {{R::kSize, 1}, {R::kMix, 100}});
  const double steady = Play(reverb, Sine(440, 48000)).Rms(0, 24000);
  for (int second = 0; second < 4; ++second) {
    double sum = 0;
    for (int step = 0; step < 100; ++step) {
      reverb.SetParam(R::kSize, 1 + 0.01 * (second * 100 + step));
      const double rms = Play(reverb, Sine(440, 480)).Rms();
      // Adds up power over the second's hundred steps, so a short dip while rooms change is
      // allowed, but not a second that is mostly silent.
      sum += rms * rms / 100;
    }
    EXPECT_GT(std::sqrt(sum), 0.3 * steady) << second;
  }
}

TEST(FXReverb, ANewOneHasExactlyItsSize) {
  FXReverb loaded, moved;
  Tune(loaded, {{R::kSize, 1.08}, {R::kModDepth, 0}, {R::kMix, 100}});
  // The size comes to 1.08 from 3 here and from the default above. If Tune passed over small
  // turns, as SetParam does in a sounding reverb, the two could end up with different rooms.
  Tune(moved, {{R::kSize, 3}, {R::kSize, 1.08}, {R::kModDepth, 0}, {R::kMix, 100}});
  const Sound in = Impulse(9600);
  EXPECT_EQ(Play(loaded, in).channels, Play(moved, in).channels);
}

TEST(FXReverb, PreDelayHoldsItBackAtAnyRate) {
  for (double rate : {48000.0, 192000.0}) {
    FXReverb reverb;
    const auto first = [&](double ms) {
      Tune(reverb, {{R::kPreDelay, ms}, {R::kMix, 100}}, rate);
      return Play(reverb, Impulse(int(rate / 2))).FirstSound(0, 1e-6);
    };
    const int soon = first(10);
    // The difference cancels the time the reverb itself needs for its first sound; 190 ms are 9120
    // frames at 48 kHz and 36480 at 192 kHz.
    EXPECT_EQ(first(200) - soon, int(0.190 * rate));
  }
}

TEST(FXReverb, TrebleIsAsLoudAtAnyRate) {
  const auto treble = [](double rate, double size) {
    FXReverb reverb;
    Tune(reverb, {{R::kSize, size}, {R::kDamp, 0}, {R::kPreDelay, 0.1}, {R::kMix, 100}}, rate);
    Sound hiss = Silence(int(rate));
    for (int i = 0; i < hiss.Frames(); ++i) {
      double sum = 0;
      for (int tone = 0; tone < 40; ++tone)
        sum += std::sin(2 * M_PI * (12000 + 103 * tone) * i / rate + tone * tone);
      hiss.channels[0][size_t(i)] = hiss.channels[1][size_t(i)] = sum / 40;
    }
    return Play(reverb, hiss).Rms();
  };
  for (double size : {0.92, 2.45}) {
    EXPECT_NEAR(Decibels(treble(44100, size) / treble(48000, size)), 0, 3) << size;
  }
}

TEST(FXReverb, PreDelayGlidesWithoutACrackle) {
  FXReverb reverb;
  Tune(reverb, {{R::kPreDelay, 0}, {R::kMix, 100}});
  Play(reverb, Sine(200, 48000));
  const auto roughness = [&](double ms) {  // what stands far above the tone
    Sound out = Sine(200, 9600);
    for (size_t at = 0; at < 9600; at += 8) {
      reverb.SetParam(R::kPreDelay, ms * double(at) / 9600);
      reverb.Process(&out.channels[0][at], &out.channels[1][at], 8);
    }
    const std::vector<double>& x = out.channels[0];
    double sum = 0;
    // The second difference leaves less than a thousandth of a 200 Hz tone's level, but lets a
    // jump between frames through in full.
    for (size_t i = 2; i < x.size(); ++i) sum += std::pow(x[i] - 2 * x[i - 1] + x[i - 2], 2);
    return std::sqrt(sum);
  };
  const double still = roughness(0);
  EXPECT_LT(roughness(200), 2 * still);
}

TEST(FXReverb, NoVoltageStays) {
  FXReverb reverb;
  Tune(reverb, {{R::kDecay, 1}, {R::kDamp, 0}, {R::kMix, 100}});
  Sound in = Silence(96000);
  // A constant input, which must fall to a hundredth of its level or less.
  for (auto& channel : in.channels) std::fill(channel.begin(), channel.end(), 0.01);
  EXPECT_LT(Play(reverb, in).Peak(0, 90000), 1e-4);
  Play(reverb, Sine(440, 48000));
  // Damping is turned up while the tail still sounds, which must not leave an offset behind
  // either.
  reverb.SetParam(R::kDamp, 100);
  Play(reverb, Silence(4 * 48000));
  EXPECT_LT(Play(reverb, Silence(4800)).Peak(), 1e-5);
}

TEST(FXReverb, WidthZeroIsMono) {
  FXReverb reverb;
  Tune(reverb, {{R::kWidth, 100}, {R::kMix, 100}});
  const Sound in = Impulse(24000);
  const Sound wide = Play(reverb, in);
  EXPECT_NE(wide.channels[0], wide.channels[1]);
  Tune(reverb, {{R::kWidth, 0}});
  const Sound narrow = Play(reverb, in);
  EXPECT_EQ(narrow.channels[0], narrow.channels[1]);
}

TEST(FXReverb, ShimmerAddsTheOctaveAboveAndNothingElse) {
  for (double hz : {110.3, 261.6, 1000.0}) {
    FXReverb reverb;
    Tune(reverb, {{R::kType, R::kShimmer}, {R::kModDepth, 0}, {R::kMix, 100}});
    const Sound out = Play(reverb, Sine(hz, 4 * 48000));
    const double tone = LevelAt(out, hz), octave = LevelAt(out, 2 * hz);
    EXPECT_NEAR(Decibels(octave / tone), -4.5, 0.5) << hz;
    const double all = out.Rms(0, 2 * 48000) * std::sqrt(2);
    // The powers of different tones add up, so the hypotenuse of the two levels is the level of
    // both together. Within 1 percent of the whole, they hold about 98 percent of its power.
    EXPECT_NEAR(std::hypot(tone, octave) / all, 1, 0.01) << hz;
  }
}

}  // namespace
}  // namespace zarvine
