/*
 * Plays synthetic sounds through the distortion pedal and measures peaks, the levels of single
 * tones and the difference from a reference run. Tune sets a pedal up, Play runs a sound through
 * it and SetParam turns a knob in between. The pedal carries its state from one Play to the next,
 * which the tests of pauses, of the mix at zero and of fading rely on.
 */
#include "engine/fx/FXDistortion.h"

#include <gtest/gtest.h>

#include "engine/fx/PlayPedal.h"

namespace zarvine {
namespace {

TEST(FXDistortion, EachTypeHasItsCurve) {
  const struct {
    FXDistortion::Type type;
    double peak;  // of a sine at full level
  } kCurves[] = {{FXDistortion::kSoft, std::tanh(1)},
                 {FXDistortion::kValve, 0.5},
                 {FXDistortion::kHard, 1},
                 {FXDistortion::kFuzz, 1.5 * std::sin(0.5)}};
  for (const auto& curve : kCurves) {
    FXDistortion distortion;
    // Drive and bias stay at their defaults, so the sine meets the bare curve: with kSoft a crest
    // of 1 comes out as tanh(1), about 0.76.
    Tune(distortion, {{FXDistortion::kType, double(curve.type)},
                      {FXDistortion::kTone, 100},
                      {FXDistortion::kMix, 100}});
    EXPECT_NEAR(Play(distortion, Sine(500, 48000)).Peak(0, 24000), curve.peak, 0.01) << curve.type;
  }
}

TEST(FXDistortion, DriveClipsAndToneDulls) {
  FXDistortion bright, dull;
  const PedalSetting drive{FXDistortion::kDrive, 100}, type{FXDistortion::kType, 2},
      mix{FXDistortion::kMix, 100};
  Tune(bright, {drive, type, mix, {FXDistortion::kTone, 100}});
  Tune(dull, {drive, type, mix, {FXDistortion::kTone, 20}});
  const Sound in = Sine(500, 48000, 0.1);
  // Driven by 40 dB the sine is nearly a square, whose third harmonic has a third of its level.
  const Sound square = Play(bright, in);
  EXPECT_NEAR(LevelAt(square, 500), 4 / M_PI, 0.02);
  EXPECT_NEAR(LevelAt(square, 1500), 4 / M_PI / 3, 0.02);
  EXPECT_LT(LevelAt(Play(dull, in), 4500), 0.5 * LevelAt(square, 4500));
}

TEST(FXDistortion, OvertonesDontComeBackAsWrongNotes) {
  const Sound in = Sine(5000, 48000, 0.5);
  // This covers all four curves only while kSoft stays the lowest and kFuzz the highest value of
  // the enum.
  for (int type = FXDistortion::kSoft; type <= FXDistortion::kFuzz; ++type) {
    FXDistortion distortion;
    Tune(distortion, {{FXDistortion::kDrive, 50},
                      {FXDistortion::kType, double(type)},
                      {FXDistortion::kTone, 100},
                      {FXDistortion::kMix, 100}});
    const Sound out = Play(distortion, in);
    for (int overtone : {7, 9, 11}) {  // at 13, 3 and 7 kHz, where it isn't taken out
      // Folds the overtone at the nearest multiple of the rate: the eleventh, at 55 kHz, rounds to
      // 1 * 48 kHz and lands at 7 kHz. None of the three lands on a multiple of 5 kHz, so the
      // curve's true harmonics can't be mistaken for them.
      const double hz = std::abs(48000 * std::round(overtone * 5 / 48.0) - overtone * 5000);
      EXPECT_LT(Decibels(LevelAt(out, hz) / LevelAt(out, 5000)), -42) << type << ", " << hz;
    }
  }
}

TEST(FXDistortion, SteepEdgesStayNearTheCurve) {
  Sound saw = Silence(4800);
  for (auto& channel : saw.channels) {
    // At 220.3 Hz a period isn't a whole number of frames, so the edges fall at changing points
    // between two frames.
    for (size_t i = 0; i < channel.size(); ++i)
      channel[i] = 2 * std::fmod(double(i) * 220.3 / kRate, 1.0) - 1;
  }
  for (double drive : {0, 50, 100}) {
    FXDistortion distortion;
    Tune(distortion, {{FXDistortion::kDrive, drive},
                      {FXDistortion::kType, FXDistortion::kHard},
                      {FXDistortion::kTone, 100},
                      {FXDistortion::kMix, 100}});
    EXPECT_LT(Play(distortion, saw).Peak(0, 480), 1.35) << drive;
  }
}

TEST(FXDistortion, HalfOfALittleKeepsTheTreble) {
  FXDistortion distortion;
  Tune(distortion,
       {{FXDistortion::kDrive, 8}, {FXDistortion::kTone, 100}, {FXDistortion::kMix, 50}});
  // Half dry and half wet cancel where the wet part lags. At 16 kHz a period is 3 frames, so a lag
  // of one frame is 120 degrees, and two equal halves would add up to cos(60 degrees) = 0.5, a
  // loss of 6 dB.
  const auto level = [&](double hz) { return LevelAt(Play(distortion, Sine(hz, 48000, 0.1)), hz); };
  EXPECT_NEAR(Decibels(level(16000) / level(1000)), 0, 1.5);
}

TEST(FXDistortion, ABiasIsNotHeardWhereASoundBegins) {
  FXDistortion distortion;
  Tune(distortion,
       {{FXDistortion::kDrive, 50}, {FXDistortion::kBias, 50}, {FXDistortion::kMix, 100}});
  // The input stays within 1e-4, so an offset left by the bias, or a jump as it sets in, would
  // stand out.
  EXPECT_LT(Play(distortion, Sine(500, 480, 1e-4)).Peak(), 0.01);
}

TEST(FXDistortion, KnobsTurnedInAPauseAreNotHeard) {
  for (const PedalSetting& turned : {PedalSetting{FXDistortion::kDrive, 90},
                                     {FXDistortion::kBias, -100},
                                     {FXDistortion::kType, FXDistortion::kFuzz}}) {
    FXDistortion distortion;
    Tune(distortion,
         {{FXDistortion::kDrive, 50}, {FXDistortion::kBias, 50}, {FXDistortion::kMix, 100}});
    Play(distortion, Sine(500, 480));
    Play(distortion, Silence(48000));
    distortion.SetParam(turned.param, turned.value);
    EXPECT_LT(Play(distortion, Silence(4800)).Peak(), 1e-5) << turned.param;
  }
}

TEST(FXDistortion, LeftOutItForgetsTheSound) {
  FXDistortion distortion;
  Tune(distortion,
       {{FXDistortion::kDrive, 50}, {FXDistortion::kBias, 50}, {FXDistortion::kMix, 100}});
  // 4850 frames are about 50 and a half periods of 96 frames, so the sound stops in the middle of
  // a cycle.
  Play(distortion, Sine(500, 4850));
  distortion.SetParam(FXDistortion::kMix, 0);
  Play(distortion, Sine(500, 4850));
  Play(distortion, Silence(48000));
  distortion.SetParam(FXDistortion::kMix, 100);
  EXPECT_LT(Play(distortion, Silence(4800)).Peak(), 1e-5);
}

// A saw's mean hardly moves with the bias, a bent silence all the more.
TEST(FXDistortion, KnobsTurnedUnderALoudSoundDontThump) {
  Sound saw = Silence(24000);
  for (auto& channel : saw.channels) {
    for (size_t i = 0; i < channel.size(); ++i)
      channel[i] = 0.8 * (2 * std::fmod(double(i) * 110.3 / kRate, 1.0) - 1);
  }
  for (const PedalSetting& turned : {PedalSetting{FXDistortion::kDrive, 100},
                                     {FXDistortion::kBias, -100},
                                     {FXDistortion::kType, FXDistortion::kFuzz}}) {
    const auto play = [&](int turnedAt) {
      FXDistortion distortion;
      Tune(distortion,
           {{FXDistortion::kDrive, 25}, {FXDistortion::kBias, 100}, {FXDistortion::kMix, 100}});
      // The reference run has the knob turned before Init, so the new setting holds from its first
      // frame. The loop below sets the same value again at frame 0, which changes nothing.
      if (turnedAt == 0) {
        distortion.SetParam(turned.param, turned.value);
        distortion.Init(kRate);
      }
      Sound out = saw;
      for (int i = 0; i < out.Frames(); ++i) {
        if (i == turnedAt) distortion.SetParam(turned.param, turned.value);
        distortion.Process(out.channels[0][size_t(i)], out.channels[1][size_t(i)]);
      }
      return out;
    };
    const Sound always = play(0), late = play(12000);
    double thump = 0;
    // The turn gets 144 frames, 3 ms, to settle; from there on the late run must match the one
    // that had the setting all along.
    for (size_t i = 12144; i < 24000; ++i)
      thump = std::max(thump, std::abs(late.channels[0][i] - always.channels[0][i]));
    EXPECT_LT(thump, 0.03) << turned.param;
  }
}

TEST(FXDistortion, FadesOutWithin88Frames) {
  FXDistortion distortion;
  Tune(distortion, {{FXDistortion::kDrive, 50}, {FXDistortion::kMix, 100}});
  Play(distortion, Sine(500, 480));
  distortion.SetParam(FXDistortion::kMix, 0);
  const Sound in = Sine(500, 200, 0.5), out = Play(distortion, in);
  // Frame 86 must still differ, so the fade can't be a plain cut. From frame 87 on the input has
  // to come through bit for bit, hence EXPECT_EQ.
  EXPECT_NE(out.channels[0][86], in.channels[0][86]);
  for (size_t i = 87; i < 200; ++i) EXPECT_EQ(out.channels[0][i], in.channels[0][i]) << i;
}

}  // namespace
}  // namespace zarvine
