/*
 * Plays sounds through pedals that run at twice kRate and checks that neighbouring frames agree
 * and that a shimmer stays smooth. The first test upsets a pedal in several ways, then feeds it
 * frames in equal pairs and compares the two outputs of each pair. The second measures the
 * sharpest bend in a chord's shimmer.
 */
#include "engine/fx/SameAtAnyRate.h"

#include <gtest/gtest.h>

#include <functional>
#include <limits>

#include "engine/fx/FXReverb.h"
#include "engine/fx/PedalBreaks.h"
#include "engine/fx/PlayPedal.h"

namespace zarvine {
namespace {

// Two pedals that hear the same give back the same, whatever has happened.
TEST(SameAtAnyRate, PedalsStayTogether) {
  using Happens = std::function<void(FXBase&, int mix)>;
  const auto hear = [](FXBase& pedal, double x) {
    double left = x, right = x;
    pedal.Process(left, right);
  };
  const std::pair<const char*, Happens> kCases[] = {
      {"emptied while it is turned down",
       [](FXBase& pedal, int mix) {
         pedal.SetParam(mix, 0);
         pedal.Clear();
         pedal.JoinSoftly();
         pedal.SetParam(mix, 100);
       }},
      {"left out until the first of them holds old sound",
       [&](FXBase& pedal, int mix) {
         pedal.SetParam(mix, 0);
         // Gives up after 200000 silent frames, so a pedal that doesn't report old sound can't
         // hang the test.
         for (int i = 0; i < 200000 && !pedal.HoldsOldSound(); ++i) hear(pedal, 0);
         pedal.SetParam(mix, 100);
       }},
      {"a bad sample",
       [&](FXBase& pedal, int) { hear(pedal, std::numeric_limits<double>::quiet_NaN()); }},
      {"a single sample after silence", [&](FXBase& pedal, int) {
         pedal.Clear();
         hear(pedal, 1e-9);
         Play(pedal, Silence(9999));
       }}};
  for (int type = kPedalPhaser; type <= kPedalReverb; ++type) {
    for (const auto& [name, happens] : kCases) {
      // One frame more shifts the pairs that follow, so the other of the two pedals hears the
      // first frame of a pair.
      for (int before : {24000, 24001}) {  // either may be first
        const auto pedal = CreateFxPedal(type);
        const int mix = kPedalMix[type];
        Tune(*pedal, {{0, 2}, {1, 50}, {2, 20}, {mix, 100}}, 2 * kRate);
        Play(*pedal, Sine(440, before));
        happens(*pedal, mix);
        Sound held = Sine(440, 96000);
        for (auto& side : held.channels)
          for (size_t i = 0; i < side.size(); i += 2) side[i + 1] = side[i];
        const Sound out = Play(*pedal, held);
        double apart = 0;
        // Leaves out the first 48000 frames, half a second at this rate, in which what happened
        // may still be heard.
        for (size_t i = 48000; i < 96000; i += 2)
          apart = std::max(apart, std::abs(out.channels[0][i + 1] - out.channels[0][i]));
        EXPECT_LT(apart, 1e-5) << "pedal " << type << ": " << name;
      }
    }
  }
}

// What a shimmer looks for in the sound, both pedals must find at the same place.
TEST(SameAtAnyRate, ShimmerIsSmooth) {
  const auto pedal = CreateFxPedal(kPedalReverb);
  Tune(*pedal, {{FXReverb::kType, FXReverb::kShimmer}, {FXReverb::kMix, 100}}, 2 * kRate);
  Sound chord = Silence(200000);
  for (double hz : {110.0, 131.0, 165.0, 196.0}) {  // of 48000
    const Sound tone = Sine(hz, 200000, 0.1);
    for (size_t i = 0; i < 200000; ++i) {
      for (auto& channel : chord.channels) channel[i] += tone.channels[0][i];
    }
  }
  // Pieces of 101 frames cut through pairs, so every other piece starts on an odd frame.
  const Sound out = Play(*pedal, chord, 101);
  EXPECT_LT(out.SharpestBend(0, 100000), 0.05 * out.Peak(0, 100000));
}

}  // namespace
}  // namespace zarvine
