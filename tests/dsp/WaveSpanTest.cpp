/*
 * Checks that waves added a whole span at a time equal those read one frame at a time. A caller
 * sets the frame count, increments and offsets, calls Begin, which returns the cycles the span
 * covers, and then adds waves with AddWave; the returned cycles move the phase on to the next
 * span. The tests compare with table reads, with the same sound split differently, and with the
 * plain formulas.
 */
#include "dsp/WaveSpan.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <vector>

#include "dsp/Waveforms.h"

namespace zarvine {

// Each wave equals the one read frame by frame, at a steady and at a moving pitch.
TEST(WaveSpan, EqualsTheWaveFrameByFrame) {
  const AWTables& tables = AWTables::Instance();
  const double ratio = 1.01, phase = 0.9, width = 0.3;
  for (const double glide : {0.0, 0.002}) {
    for (const int frames : {1, 37, WaveSpan::kMaxFrames}) {
      double increments[WaveSpan::kMaxFrames] = {}, offsets[WaveSpan::kMaxFrames] = {};
      double widths[WaveSpan::kMaxFrames] = {};
      double sound[3][2][WaveSpan::kMaxFrames];
      for (int i = 0; i < frames; ++i) {
        increments[i] = 0.01 * (1 + glide * i);
        // Starts more than two cycles below zero, so the span has to wrap negative places too.
        offsets[i] = 0.003 * i - 2.1;
        widths[i] = width;
        // AddWave adds to what is there, so the lanes start at 1 to show it.
        for (auto& wave : sound) wave[0][i] = wave[1][i] = 1;
      }
      WaveSpan span;
      span.frames = frames;
      span.increments = increments;
      span.offsets = offsets;
      // The one span is pointed at another pair of lanes for each wave, with a single Begin for
      // all three.
      const auto into = [&](int wave) -> const WaveSpan& {
        span.left = sound[wave][0];
        span.right = sound[wave][1];
        return span;
      };
      const double cycles = span.Begin();
      // A single frame has nothing to glide to, so it counts as steady at either pitch movement.
      EXPECT_EQ(span.steady, glide == 0 || frames == 1);
      AddWave(into(0), tables, kWaveSine, phase, ratio, 1, 0.5);
      AddWave(into(1), tables, kWaveSawUp, phase, ratio, 1, 0.5);
      span.widths = widths;
      AddWave(into(2), tables, kWaveSquare, phase, ratio, 1, 0.5);

      double now = phase;
      SawMip mip;
      for (int i = 0; i < frames; ++i) {
        const auto wrap = [](double x) { return x - std::floor(x); };
        const double x = wrap(now + offsets[i]), increment = increments[i] * ratio;
        const double saw = tables.ReadSaw(x, increment, mip);
        // The square is the difference of two saws a width apart, shifted by 2 * 0.3 - 1 = -0.4.
        const double expected[3] = {
            ReadSine(x), saw,
            tables.ReadSaw(wrap(x + width), increment, mip) - saw + 2 * width - 1};
        for (int wave = 0; wave < 3; ++wave) {
          ASSERT_NEAR(sound[wave][0][i], 1 + expected[wave], 5e-6) << wave << ' ' << i;
          ASSERT_NEAR(sound[wave][1][i], 1 + expected[wave] / 2, 5e-6) << wave << ' ' << i;
        }
        now += increment;
      }
      // Begin counts cycles without the ratio, which AddWave takes for each wave, so the caller
      // multiplies it in.
      EXPECT_NEAR(phase + ratio * cycles, now, 1e-10);
    }
  }
}

// A note's wave is the same to the last bit, however its frames are split, also where modulation
// asks for thousands of cycles in a frame.
TEST(WaveSpan, GoesOnExactly) {
  const auto play = [](int size, double leap) {
    constexpr int kFrames = 40 * WaveSpan::kMaxFrames;
    std::vector<double> sound(kFrames + WaveSpan::kMaxFrames);
    double increments[WaveSpan::kMaxFrames], offsets[WaveSpan::kMaxFrames] = {}, phase = 0;
    for (int done = 0; done < kFrames; done += size) {
      WaveSpan span;
      span.frames = std::min(size, kFrames - done);
      // The increment depends on the frame's place in the whole sound, not in its span. It glides
      // in the second half, and the integer division makes the leap hit one frame in seven.
      for (int i = 0; i < span.frames; ++i)
        increments[i] =
            0.0123456789 + 1e-6 * std::max(0, done + i - kFrames / 2) + leap * ((done + i) % 7 / 6);
      span.increments = increments;
      span.offsets = offsets;
      span.left = &sound[size_t(done)];
      const double cycles = span.Begin();
      AddWave(span, AWTables::Instance(), kWaveSawUp, phase, 1, 1, 1);
      phase += cycles;
      phase -= std::floor(phase);
    }
    return sound;
  };
  for (const double leap : {0.0, 1234.567})
    EXPECT_EQ(play(WaveSpan::kMaxFrames, leap), play(37, leap)) << leap;
}

// So slow a wave is its formula but for the edge of saws and ramps.
TEST(WaveSpan, BendsWavesAsTheirFormulasDo) {
  constexpr int kFrames = WaveSpan::kMaxFrames;
  uint32_t noise = 1;
  const WaveReader formula{nullptr, false, noise};
  double increments[kFrames], offsets[kFrames], widths[kFrames], sound[kFrames];
  std::fill_n(increments, kFrames, 1e-9);
  for (int i = 0; i < kFrames; ++i) {
    // Stays at least 2.5 steps away from 0 and 1, where saws and ramps have their edge.
    offsets[i] = (i + 2.5) / (kFrames + 5);
    widths[i] = 0.02 + 0.96 * i / kFrames;
  }
  WaveSpan span;
  span.frames = kFrames;
  span.increments = increments;
  span.offsets = offsets;
  span.widths = widths;
  span.left = sound;
  for (const int waveform :
       {kWaveSine, kWaveTriangle, kWaveSawUp, kWaveSawDown, kWaveExpRampUp, kWaveExpRampDown}) {
    std::fill_n(sound, kFrames, 0.0);
    span.Begin();
    AddWave(span, AWTables::Instance(), waveform, 0, 1, 1, 1);
    for (int i = 0; i < kFrames; ++i)
      ASSERT_NEAR(sound[i], formula.Read(waveform, offsets[i], widths[i]), 0.003)
          << waveform << ' ' << i;
  }
}

}  // namespace zarvine
