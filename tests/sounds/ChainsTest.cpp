/*
 * Plays a made-up voice, drums and a dense mix through each factory preset of the effect plugin
 * and compares what comes out with what went in. The sounds are computed, with a fixed seed for
 * the noise, so each run hears the same input. Loudness has to stay within 4 dB with the macros at
 * rest and within 8 dB with one turned fully either way, and no sample may reach full scale.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <random>
#include <utility>

#include "fxedition/plugin/ZarvineFX.h"
#include "fxedition/state/FxPresetLibrary.h"
#include "sounds/FactoryUser.h"
#include "support/PresetPhrase.h"
#include "support/TestHost.h"

namespace fxedition {
namespace {

constexpr int kSecond = 48000, kLength = 8 * kSecond;

// Two channels of eight seconds of silence, for the makers below to fill.
Sound Empty() { return {kSecond, {2, std::vector<double>(kLength)}}; }

// Scales both sides by one factor, which keeps their balance. The sound must not be silent, since
// that would divide by zero.
void SetPeak(Sound& sound, double peak) {
  double now = 0;
  for (const auto& side : sound.channels)
    for (double sample : side) now = std::max(now, std::abs(sample));
  for (auto& side : sound.channels)
    for (double& sample : side) sample *= peak / now;
}

// Syllables of a low voice: pulses through two formants.
Sound Voice() {
  Sound sound = Empty();
  double formants[2][2] = {}, before = 0;
  for (int i = 0; i < kLength; ++i) {
    const double time = double(i) / kSecond, syllable = std::fmod(4 * time, 1);
    const double pulse = std::pow(0.5 + 0.5 * std::cos(2 * M_PI * 130 * time), 20);
    // The difference from the sample before removes the constant part of the pulses, which are
    // never negative.
    const double push = pulse - std::exchange(before, pulse);  // air has no constant part
    double heard = 0;
    for (int f = 0; f < 2; ++f) {
      const double angle = 2 * M_PI * (f ? 1500 : 600) / kSecond, keep = 0.99;
      double(&past)[2] = formants[f];
      // A resonator at 600 or 1500 Hz: the nearer keep is to 1, the longer it rings and the
      // narrower it is. past holds its last two outputs, newest first.
      const double out = push + 2 * keep * std::cos(angle) * past[0] - keep * keep * past[1];
      past[1] = std::exchange(past[0], out);
      heard += out;
    }
    // Four syllables a second, each swelling from silence and back, so the jump of syllable from 1
    // to 0 makes no click.
    for (auto& side : sound.channels) side[size_t(i)] = heard * std::sin(M_PI * syllable);
  }
  SetPeak(sound, 0.5);
  return sound;
}

// A deep drum on each beat, noise between them.
Sound Drums() {
  Sound sound = Empty();
  std::mt19937 random(1);
  std::uniform_real_distribution<> noise(-1, 1);
  for (int i = 0; i < kLength; ++i) {
    // beat is the seconds since the last beat, from 0 to 0.5; half is the same for the point
    // midway between two beats.
    const double beat = std::fmod(2.0 * i / kSecond, 1) / 2, half = std::fmod(beat + 0.25, 0.5);
    // The pitch is the slope of this phase, 60 + 180 * exp(-30 * beat), so it drops from 240 to 60
    // Hz.
    const double deep = std::sin(2 * M_PI * (60 * beat - 6 * std::exp(-30 * beat)));
    for (auto& side : sound.channels) {
      side[size_t(i)] = deep * std::exp(-12 * beat) + 0.5 * noise(random) * std::exp(-40 * half);
    }
  }
  SetPeak(sound, 0.8);
  return sound;
}

// As dense and as loud as finished music is.
Sound Mix() {
  Sound sound = Empty();
  const Sound voice = Voice(), drums = Drums();
  for (size_t c = 0; c < 2; ++c) {
    double heard = 0;
    for (size_t i = 0; i < kLength; ++i) {
      const double time = double(i) / kSecond;
      // The chord moves to another root each second, twice through the four in eight seconds.
      const double root = std::array{1.0, 0.8, 1.2, 0.9}[size_t(time) % 4];
      double chord = 0;
      for (const double hz : {55.0, 110.5, 164.8, 220.7, 277.2, 329.6}) {
        // The right side lies 1 Hz higher before the root is applied, so the two sides drift
        // apart.
        chord += 2 * std::fmod((hz + double(c)) * root * time, 1) - 1;
      }
      const double sum = drums.channels[c][i] + 0.5 * voice.channels[c][i] + 0.12 * chord;
      heard += 0.4 * (std::tanh(2 * sum) - heard);  // recordings have no such edges
      sound.channels[c][i] = heard;
    }
  }
  SetPeak(sound, 0.89);
  return sound;
}

double PeakOf(const Sound& sound) {
  double peak = 0;
  for (const auto& side : sound.channels)
    for (double sample : side) peak = std::max(peak, std::abs(sample));
  return peak;
}

class FactoryChains : public testing::Test {
 protected:
  // Members are built in this order: the data folders must be set before Make builds the plugin,
  // and fx must exist before library refers into it.
  const FactoryUser user;
  TestHost host;
  ZarvineFX& fx = host.Make<ZarvineFX>();
  FxPresetLibrary& library = *fx.presetLibrary;
};

// Whatever lies on the track, and however the macros stand.
TEST_F(FactoryChains, AreAboutAsLoudAsWhatEntersThemAndNeverClip) {
  const Sound mix = Mix();
  const std::pair<const char*, Sound> tracks[] = {{"a voice", Voice()}, {"drums", Drums()}};
  const auto play = [&](const Sound& sound) {
    // Tails of the sound before, and the change of a setting, get half a second to fade outside
    // the measure.
    host.Render(kSecond / 2);
    host.Input(sound);
    return host.Render(kLength);
  };
  int chains = 0;
  for (const iplug::PresetEntry& entry : library.Entries()) {
    if (entry.isFolder) continue;
    ++chains;
    SCOPED_TRACE(entry.name);
    ASSERT_TRUE(library.LoadPresetFile(entry.path));
    EXPECT_EQ(library.CurrentCategory(), "Factory");
    for (const auto& [name, track] : tracks) {
      const Sound heard = play(track);
      EXPECT_NEAR(Loudness(heard), Loudness(track), 4) << name;
      EXPECT_LT(PeakOf(heard), 1) << name;
    }
    const Sound heard = play(mix);
    EXPECT_NEAR(Loudness(heard), Loudness(mix), 4);
    EXPECT_LT(PeakOf(heard), 1);
    for (int macro = 0; macro < kMacros; ++macro) {
      if (fx.MacroName(macro).starts_with("Macro ")) continue;
      for (const double turned : {-1.0, 1.0}) {
        SCOPED_TRACE(fx.MacroName(macro) + " at " + std::to_string(turned));
        fx.GetParam(kParamMacro + macro)->Set(turned);
        const Sound moved = play(mix);
        EXPECT_NEAR(Loudness(moved), Loudness(mix), 8);
        EXPECT_LT(PeakOf(moved), 1);
      }
      // Back to rest, or the next macro would be judged together with this one.
      fx.GetParam(kParamMacro + macro)->Set(0);
    }
  }
  // An empty library would pass the loop without a single check.
  EXPECT_GE(chains, 20);
}

}  // namespace
}  // namespace fxedition
