/*
 * Plays sines, a loud tone and a sum of saws through the filter in its different styles and types.
 * The tests compare what passes with what should be held back, and set limits to what the
 * resonance may add when the type changes or the cutoff sweeps. Where a change in mid-sound
 * matters, they call Process directly on parts of one buffer, so that SetParam falls on a chosen
 * frame.
 */
#include "engine/fx/FXFilter.h"

#include <gtest/gtest.h>

#include "engine/fx/PlayPedal.h"

namespace zarvine {
namespace {

TEST(FXFilter, EachTypeKeepsItsRangeInEveryStyle) {
  enum { kLow, kMiddle, kHigh };
  constexpr double kHz[] = {50, 1000, 15000};
  // Type 0 keeps 50 Hz, so only 15 kHz is checked against it; type 1 keeps 1 kHz, and both ends
  // are checked.
  constexpr int kKept[] = {kLow, kMiddle, kHigh};  // by type
  for (int style = 0; style <= kFilterNinetyDegrees; ++style) {
    for (int type = 0; type < 3; ++type) {
      double level[3];
      for (int i = 0; i < 3; ++i) {
        FXFilter filter;
        Tune(filter, {{FXFilter::kCutoff, 1000},
                      {FXFilter::kType, double(type)},
                      {FXFilter::kStyle, double(style)},
                      {FXFilter::kMix, 100}});
        level[i] = LevelAt(Play(filter, Sine(kHz[i], 48000, 0.1)), kHz[i]);
      }
      for (int i = 0; i < 3; ++i) {
        // The cutoff itself is in nobody's way.
        if (i == kKept[type] || i == kMiddle) continue;
        EXPECT_LT(level[i], 0.25 * level[kKept[type]]) << "style " << style << ", type " << type;
      }
      // Without this a filter that lets nothing through would pass whenever the other tones are
      // quieter still.
      EXPECT_GT(level[kKept[type]], 0.01) << "style " << style << ", type " << type;
    }
  }
}

// Its resonance would answer a sound that begins anywhere in its wave with a whistle.
TEST(FXFilter, AnotherTypeDoesNotRing) {
  const Sound in = Sine(100, 9600, 0.5);
  for (int style = 0; style < 4; ++style) {
    FXFilter filter;
    Tune(filter, {{FXFilter::kCutoff, 10000},
                  {FXFilter::kResonance, 98},
                  {FXFilter::kStyle, double(style)},
                  {FXFilter::kMix, 100}});
    Sound sound = in;
    // A period of 100 Hz is 480 frames, so 4920 is ten periods and a quarter, where the wave is at
    // its largest and a sudden start is hardest on the resonance.
    filter.Process(sound.channels[0].data(), sound.channels[1].data(), 4920);  // up to a crest
    filter.SetParam(FXFilter::kType, 1);
    filter.Process(&sound.channels[0][4920], &sound.channels[1][4920], 4680);
    double loudest = 0;
    for (size_t i = 4920; i < 9600; ++i)
      loudest = std::max(loudest, std::abs(sound.channels[0][i]));
    EXPECT_LT(loudest, 0.15) << "style " << style;
  }
}

// A chord is louder than what a resonance may ring up.
TEST(FXFilter, LoudSoundPasses) {
  for (double resonance : {0, 5, 40}) {
    FXFilter filter;
    Tune(filter,
         {{FXFilter::kCutoff, 15000}, {FXFilter::kResonance, resonance}, {FXFilter::kMix, 100}});
    EXPECT_GT(LevelAt(Play(filter, Sine(440, 48000, 4)), 440), 3) << resonance;
  }
}

// A whole song at once finds every resonance.
TEST(FXFilter, NeverBursts) {
  Sound song = Silence(48000);
  for (int i = 0; i < 48000; ++i) {
    double sum = 0;
    // Each saw lies within 0.5 of zero, so the six together, halved, stay within 1.5.
    for (int hz : {55, 110, 165, 220, 277, 330}) sum += std::fmod(double(hz) * i / kRate, 1) - 0.5;
    song.channels[0][size_t(i)] = song.channels[1][size_t(i)] = sum / 2;
  }
  for (int style = 0; style < 4; ++style)
    for (int type = 0; type < 3; ++type) {
      FXFilter filter;
      Tune(filter, {{FXFilter::kResonance, 100},
                    {FXFilter::kType, double(type)},
                    {FXFilter::kStyle, double(style)},
                    {FXFilter::kMix, 100}});
      Sound sound = song;
      for (int i = 0; i < 48000; i += 64) {
        // Sweeps the cutoff over seven octaves, from 50 Hz to nearly 6400 Hz, in 750 blocks of 64
        // frames.
        filter.SetParam(FXFilter::kCutoff, 50 * std::exp2(7.0 * i / 48000));
        filter.Process(&sound.channels[0][size_t(i)], &sound.channels[1][size_t(i)], 64);
      }
      // The limit is 10 dB above full level, a factor of about 3.16.
      EXPECT_LE(sound.Peak(0, 0), std::pow(10, 10 / 20.0))
          << "style " << style << ", type " << type;
    }
}

}  // namespace
}  // namespace zarvine
