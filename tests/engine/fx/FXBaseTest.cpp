/*
 * Holds every pedal type to promises about mix, buffer length, sample rate, knob turns and bad
 * input. Most tests walk through a table of extreme settings, build a fresh pedal for each row,
 * play a test sound through it and compare the result with the input or with a second run. The
 * others name their own pedal types and knobs. A pedal keeps its echoes and filters from one Play
 * to the next, so tests that change a knob midway reuse one pedal, while comparisons start with
 * new ones.
 */
#include "engine/fx/FXBase.h"

#include <gtest/gtest.h>

#include <limits>
#include <memory>

#include "engine/fx/FxNodePedals.h"
#include "engine/fx/PlayPedal.h"

namespace zarvine {
namespace {

// A pedal of every type, all of its settings turned up, and which of them is its mix.
struct Strong {
  // Printed when a check fails. The type alone wouldn't do, since the reverb has several rows.
  const char* name;
  PedalType type;
  // Number of the mix parameter for SetParam, which differs between pedals: 2 for the reverb, 5
  // for the distortion.
  int mix;
  std::initializer_list<PedalSetting> settings;
};
const Strong kStrong[] = {
    {"EQ", kPedalEq, 4, {{0, 1}, {1, 12}, {2, -12}, {3, 12}}},
    {"distortion", kPedalDistortion, 5, {{0, 50}, {1, 50}, {2, 3}, {3, 80}}},
    {"bitcrusher", kPedalBitcrusher, 4, {{0, 4}, {1, 7}, {2, 50}, {3, 50}}},
    {"compressor", kPedalCompressor, 4, {{0, -40}, {1, 10}, {2, 1}, {3, 50}}},
    {"phaser", kPedalPhaser, 3, {{0, 8}, {1, 100}, {2, 70}}},
    {"flanger", kPedalFlanger, 3, {{0, 5}, {1, 100}, {2, 70}}},
    {"chorus", kPedalChorus, 4, {{0, 8}, {1, 100}, {2, 20}}},
    {"filter", kPedalFilter, 4, {{0, 500}, {1, 60}, {2, 1}, {3, 3}}},
    {"delay", kPedalDelay, 3, {{0, 3}, {1, 5}, {2, 80}, {5, 2}}},
    {"reverb", kPedalReverb, 2, {{0, 1}, {7, 100}, {8, 100}, {5, 3}}},
    {"small spring", kPedalReverb, 2, {{0, 1}, {1, 0.1}, {4, 3}, {7, 100}, {8, 100}}},
    {"shimmer", kPedalReverb, 2, {{0, 1}, {1, 0.2}, {4, 4}, {7, 100}, {8, 100}}},
};

// The mix is set before Init so that the pedal starts out with it. A fade from some other value
// would spoil the exact comparison at mix 0 in its first frames.
std::unique_ptr<FXBase> Make(const Strong& strong, double mix) {
  auto pedal = CreateFxPedal(strong.type);
  Tune(*pedal, strong.settings);
  pedal->SetParam(strong.mix, mix);
  pedal->Init(kRate);
  return pedal;
}

TEST(FXBase, WithoutMixNothingChanges) {
  const Sound in = Sine(440, 4096);
  for (const Strong& strong : kStrong) {
    // Compared bit for bit, so even a rounding error in blending dry and wet fails here.
    EXPECT_EQ(Play(*Make(strong, 0), in).channels, in.channels) << strong.name;
    EXPECT_NE(Play(*Make(strong, 100), in).channels, in.channels) << strong.name;
  }
}

TEST(FXBase, BuffersOfAnyLengthSoundTheSame) {
  Sound in = Sine(440, 8192);
  // The sides get different tones, so state shared or swapped between them can show up.
  in.channels[1] = Sine(330, 8192).channels[1];
  for (const Strong& strong : kStrong) {
    const Sound single = Play(*Make(strong, 80), in, 1);
    // 8192 is no multiple of 13 or 1000, so buffer ends fall at uneven places, while 8192 takes
    // the whole sound at once.
    for (int buffer : {13, 64, 1000, 8192}) {
      const Sound out = Play(*Make(strong, 80), in, buffer);
      double difference = 0;
      for (size_t c = 0; c < 2; ++c) {
        for (size_t i = 0; i < out.channels[c].size(); ++i) {
          difference = std::max(difference, std::abs(out.channels[c][i] - single.channels[c][i]));
        }
      }
      EXPECT_LT(difference, 1e-9) << strong.name << ", buffers of " << buffer;
    }
  }
}

TEST(FXBase, IsLeftOutFromTheSameFrameOnInAllBufferSizes) {
  const auto play = [](const Strong& strong, int buffer) {
    const auto pedal = Make(strong, 80);
    std::vector<double> all;
    // The same pedal plays all three stretches, since the point is the frame at which it drops out
    // and comes back. Each stretch is five buffers of 1000, so a decision made once per buffer
    // would differ from the run with single frames.
    for (double mix : {80, 0, 80}) {
      pedal->SetParam(strong.mix, mix);
      const Sound part = Play(*pedal, Sine(440, 5000), buffer);
      all.insert(all.end(), part.channels[0].begin(), part.channels[0].end());
    }
    return all;
  };
  for (const Strong& strong : kStrong) {
    const std::vector<double> single = play(strong, 1), out = play(strong, 1000);
    double difference = 0;
    for (size_t i = 0; i < out.size(); ++i)
      difference = std::max(difference, std::abs(out[i] - single[i]));
    EXPECT_LT(difference, 1e-9) << strong.name;
  }
}

TEST(FXBase, LevelsTurnWithoutSteps) {
  const struct {
    PedalType type;
    int knob, mix;
  } cases[] = {{kPedalEq, 4, 4},      {kPedalFlanger, 3, 3}, {kPedalChorus, 4, 4},
               {kPedalFilter, 4, 4},  {kPedalDelay, 3, 3},   {kPedalReverb, 2, 2},
               {kPedalFlanger, 2, 3}, {kPedalPhaser, 2, 3},  {kPedalDelay, 2, 3}};
  for (const auto& [type, knob, mix] : cases) {
    const auto pedal = CreateFxPedal(type);
    // Where knob and mix are the same parameter it is listed twice; the first turn of the loop
    // sets it to 20 in any case.
    Tune(*pedal, {{0, 20}, {mix, 50}, {knob, 20}});
    pedal->Init(kRate);
    Sound sound = Sine(55, 48000);
    std::vector<double>&left = sound.channels[0], &right = sound.channels[1];
    // The knob climbs by 2 with each buffer, from 20 to 78. The length has to stay a multiple of
    // 1600, or the last Process would run past the end of the vectors.
    for (size_t i = 0; i < left.size(); i += 1600) {
      pedal->SetParam(knob, 20 + double(i) / 800);
      pedal->Process(&left[i], &right[i], 1600);
    }
    EXPECT_LT(sound.SharpestBend(0, 4800), 1e-3) << "pedal " << type << ", knob " << knob;
  }
}

TEST(FXBase, ASoundEntersSoftlyWhereTheMixOpens) {
  for (const auto& [type, mix] :
       {std::pair(kPedalFlanger, 3), {kPedalChorus, 4}, {kPedalDelay, 3}}) {
    const auto pedal = CreateFxPedal(type);
    Tune(*pedal, {{0, 20}, {mix, 0}});
    // A quarter period of 55 Hz is 48000 / 55 / 4 = 218 frames.
    Play(*pedal, Sine(55, 218));  // up to the top of the wave
    pedal->SetParam(mix, 100);
    Sound sound = Sine(55, 48000);
    // Cuts off what was already played, so the wave goes on from its top. An echo that took in the
    // sound at once would leap from 0 to about 1 there.
    for (auto& channel : sound.channels) channel.erase(channel.begin(), channel.begin() + 218);
    EXPECT_LT(Play(*pedal, sound).SharpestBend(0, 1500), 0.011) << "pedal " << type;
  }
}

TEST(FXBase, TwiceTheRateSoundsTheSame) {
  Sound in = Sine(440, 16000), twice = Silence(32000);
  for (size_t c = 0; c < 2; ++c) {
    for (size_t i = 0; i < 32000; ++i)
      twice.channels[c][i] = std::sin(2 * M_PI * 440 * double(i) / 96000);
  }
  for (const Strong& strong : kStrong) {
    // Goes by the order of the enum: a type placed before kPedalPhaser is not tested here.
    if (strong.type < kPedalPhaser) continue;
    const auto pedal = CreateFxPedal(strong.type);
    Tune(*pedal, strong.settings, 2 * kRate);
    pedal->SetParam(strong.mix, 80);
    pedal->Init(2 * kRate);
    const Sound usual = Play(*Make(strong, 80), in), out = Play(*pedal, twice, 101);
    double difference = 0;
    for (size_t c = 0; c < 2; ++c) {
      for (size_t i = 0; i < 16000; ++i) {
        // Frame 2 * i at 96 kHz is the same moment as frame i at 48 kHz.
        difference = std::max(difference, std::abs(out.channels[c][2 * i] - usual.channels[c][i]));
      }
    }
    EXPECT_LT(difference, 1e-9) << strong.name;
  }
}

TEST(FXBase, VoltagesDontAddUp) {
  for (const auto& [type, mix] :
       {std::pair(kPedalPhaser, 3), {kPedalFlanger, 3}, {kPedalDelay, 3}, {kPedalReverb, 2}}) {
    const auto pedal = CreateFxPedal(type);
    Tune(*pedal, {{0, 10}, {1, 10}, {2, 100}, {mix, 100}});
    Sound in = Silence(10 * 48000);
    // A constant level instead of a wave. Feedback that passed it on in full would add 0.01 with
    // each round and be above the limit of 0.02 by the third.
    for (auto& channel : in.channels) std::fill(channel.begin(), channel.end(), 0.01);
    EXPECT_LT(Play(*pedal, in).Peak(0, 5 * 48000), 0.02) << "pedal " << type;
  }
}

// What a pedal gives back once its mix returns, of what it heard before it was turned down.
double Returned(const Strong& strong, double seconds, bool swings) {
  const auto pedal = Make(strong, 50);
  pedal->LetMixSwing(swings);
  Play(*pedal, Sine(440, 24000));
  pedal->SetParam(strong.mix, 0);
  // Silence from here on, so whatever sounds after the mix returns can only come from the sine
  // before.
  Play(*pedal, Silence(int(seconds * kRate)));
  pedal->SetParam(strong.mix, 50);
  return Play(*pedal, Silence(24000)).Peak();
}

TEST(FXBase, EchoesWaitForARhythmButDontReturnLater) {
  for (const Strong& strong : kStrong) {
    // This also depends on the enum's order: kPedalDelay and all types after it are tested, plus
    // the flanger.
    if (strong.type < kPedalDelay && strong.type != kPedalFlanger) continue;
    EXPECT_GT(Returned(strong, 0.5, false), 0.01) << strong.name;
    // Exactly 0: the old sound has to be gone, not just faded. With a swinging mix the same two
    // seconds must not wipe it.
    EXPECT_EQ(Returned(strong, 2, false), 0) << strong.name;
    EXPECT_GT(Returned(strong, 2, true), 0.01) << strong.name;
  }
}

TEST(FXBase, OneBadSampleLeavesNoTrace) {
  for (const Strong& strong : kStrong) {
    for (double bad :
         {std::numeric_limits<double>::quiet_NaN(), std::numeric_limits<double>::infinity()}) {
      const auto pedal = Make(strong, 100);
      Sound in = Sine(440, 48000);
      // One sample on one side is enough: NaN stays NaN in any sum, so in a feedback loop it would
      // never die away.
      in.channels[1][1000] = bad;
      const Sound out = Play(*pedal, in);
      for (size_t c = 0; c < 2; ++c) {
        EXPECT_TRUE(std::all_of(out.channels[c].begin(), out.channels[c].end(), [](double x) {
          return std::isfinite(x);
        })) << strong.name;
        // Finite output alone would also pass for a pedal that falls silent after the bad sample,
        // so it must still sound later on.
        EXPECT_GT(out.Rms(int(c), 24000), 1e-4) << strong.name;
      }
    }
  }
}

}  // namespace
}  // namespace zarvine
