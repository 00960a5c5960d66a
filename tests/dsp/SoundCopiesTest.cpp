/*
 * Checks reading a sound from copies of different softness. A step picks the softness, PieceAt
 * gives the frames around a place, and ReadSound reads between them; looped, they must run on
 * across the seam.
 */
#include "dsp/SoundCopies.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

namespace zarvine {
namespace {

// A single cycle needn't have a length that can be halved.
TEST(SoundCopies, AllAgreeAcrossTheSeamOfALoop) {
  for (int frames : {337, 600, 2048, 20011}) {
    // A whole number of cycles fits the sound, so that the loop has no step of its own at the
    // seam: 1 in 337 frames, 3 in 2048.
    const double angle = 2 * M_PI * std::ceil(frames / 1000.0) / frames;
    std::vector<float> sound(static_cast<size_t>(frames));
    for (int i = 0; i < frames; ++i) sound[size_t(i)] = float(std::sin(angle * i + 0.3));
    const SoundCopies copies(sound);
    for (double step = 1; step < 60; step *= 1.1) {
      const int softness = SoundCopies::SoftnessFor(step);
      EXPECT_TRUE(SoundCopies::StepsFor(softness).Hold(step)) << step;
      double apart = 0;
      for (double place = 0; place < frames; place += 0.37) {
        const double read = ReadSound(copies.PieceAt(softness, place, true), place);
        apart = std::max(apart, std::abs(read - std::sin(angle * place + 0.3)));
      }
      EXPECT_LT(apart, 0.001) << frames << " frames, softness " << softness;
    }
  }
}

TEST(SoundCopies, SilenceLiesAroundASoundThatDoesNotLoop) {
  const std::vector<float> sound(101, 1.0f);
  const SoundCopies copies(sound);
  for (int softness = 0; softness < 4; ++softness) {
    const auto read = [&](double place) {
      return ReadSound(copies.PieceAt(softness, place, false), place);
    };
    EXPECT_NEAR(read(50), 1, 0.01) << softness;
    // Halfway from the last frame, 1, to the silence after it, 0.
    EXPECT_NEAR(read(100.5), 0.5, 0.15) << softness;
  }
  const std::vector<float> nothing;
  EXPECT_EQ(ReadSound(SoundCopies(nothing).PieceAt(3, 0, true), 0), 0);
}

}  // namespace
}  // namespace zarvine
