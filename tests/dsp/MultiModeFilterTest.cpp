/*
 * Measures the filter from outside, through its gain for sines, its ringing and its output after
 * broken input, across styles and types. GainAt lets a new filter settle and correlates its output
 * with the input sine. The ringing tests first let PrepareStyle change cutoff and resonance in
 * place to values the style can take, and Process then receives them with each sample. The last
 * test runs a FilterGroup beside single filters and passes the same state back and forth between
 * both ways.
 */
#include "dsp/MultiModeFilter.h"

#include <gtest/gtest.h>

#include <cmath>
#include <complex>
#include <limits>
#include <numbers>
#include <utility>

#include "dsp/FilterGroup.h"
#include "dsp/FilterKernels.h"

namespace zarvine {
namespace {

constexpr double kRate = 48000;
constexpr int kStyles[] = {kFilterLadder, kFilterDiode, kFilterStateVariable, kFilterNinetyDegrees};

double Decibels(double gain) { return 20 * std::log10(gain); }

// Gain of a settled filter for a sine too quiet to saturate it.
double GainAt(double hz, int type, int style, double cutoffHz, int oversampling = 1,
              double rate = kRate) {
  constexpr double kLevel = 0.01;
  const int settle = int(rate / 2), measure = int(rate);  // whole cycles for whole frequencies
  MultiModeFilter filter;
  std::complex<double> sum = 0;
  for (int i = 0; i < settle + measure; ++i) {
    const double phase = 2 * std::numbers::pi * std::fmod(hz * i / rate, 1.0);
    const double y =
        filter.Process(kLevel * std::sin(phase), type, style, cutoffHz, 0, rate, oversampling);
    // The turning factor leaves only the part of y at hz: a sine of amplitude 0.01 over 48000
    // samples sums to 240, and 2 * 240 / 48000 / 0.01 is a gain of 1.
    if (i >= settle) sum += y * std::polar(1.0, -phase);
  }
  return 2 * std::abs(sum) / measure / kLevel;
}

TEST(MultiModeFilter, NinetyDegreesFallsLikeAWall) {
  const auto gain = [](double hz) {
    return GainAt(hz, kFilterLowPass, kFilterNinetyDegrees, 1000);
  };
  // This style passes 0.75 of the level far below its cutoff, so the other gains are taken
  // relative to that.
  const double pass = gain(200);
  EXPECT_NEAR(pass, 0.75, 0.01);
  EXPECT_NEAR(Decibels(gain(1000) / pass), -3.0, 0.1);
  EXPECT_NEAR(Decibels(gain(1100) / pass), -48, 1);
  // Each frequency is rounded so that GainAt measures whole cycles.
  for (double hz = 1200; hz < 20000; hz *= 1.07)
    EXPECT_LT(Decibels(gain(std::round(hz)) / pass), -79) << hz;

  // The high-pass is its mirror image.
  const auto high = [](double hz) {
    return Decibels(GainAt(hz, kFilterHighPass, kFilterNinetyDegrees, 1000) / 0.75);
  };
  EXPECT_NEAR(high(5000), 0, 0.1);
  EXPECT_NEAR(high(1000), -3.0, 0.1);
  EXPECT_LT(high(800), -75);
}

TEST(MultiModeFilter, EveryResponseKeepsItsLevelWithOversampling) {
  for (int style : kStyles)
    for (int type : {kFilterLowPass, kFilterBandPass, kFilterHighPass}) {
      if (style == kFilterNinetyDegrees && type == kFilterBandPass) continue;  // users build it
      const double plain = GainAt(1000, type, style, 1000);
      for (int oversampling : {2, 4, 8, 16}) {
        // The gain is taken at the cutoff itself, where a shift of the curve by the oversampling
        // shows as a change of level.
        const double change = Decibels(GainAt(1000, type, style, 1000, oversampling) / plain);
        EXPECT_NEAR(change, 0, 1) << "style " << style << " type " << type << " oversampling "
                                  << oversampling;
      }
    }
}

TEST(MultiModeFilter, TwiceTheRateSoundsTheSame) {
  for (int style : kStyles)
    for (int type : {kFilterLowPass, kFilterBandPass, kFilterHighPass}) {
      if (style == kFilterNinetyDegrees && type == kFilterBandPass) continue;  // users build it
      for (double hz : {5000, 16000}) {
        // Only the rate differs, 48000 against 96000 Hz, with one frequency below the cutoff of
        // 9000 and one above.
        const double usual = GainAt(hz, type, style, 9000, 2),
                     twice = GainAt(hz, type, style, 9000, 2, 2 * kRate);
        EXPECT_NEAR(Decibels(twice / usual), 0, 1.5)
            << "style " << style << " type " << type << ", " << hz;
      }
    }
}

TEST(MultiModeFilter, LadderRingsAtItsCutoff) {
  MultiModeFilter filter;
  double cutoff = 1000, resonance = 1;
  MultiModeFilter::PrepareStyle(kFilterLadder, kRate, cutoff, resonance);
  double previous = 0, peak = 0, late = 0;
  double firstCrossing = 0, lastCrossing = 0;
  int cycles = -1;
  for (int i = 0; i < 48000; ++i) {
    // A single impulse starts the filter and silence follows, so whatever crosses zero later is
    // its own ringing.
    const double y =
        filter.Process(i == 0 ? 1 : 0, kFilterLowPass, kFilterLadder, cutoff, resonance, kRate, 2);
    if (i > 100 && previous < 0 && y >= 0 && cycles < 20) {
      // A straight line between the samples places the crossing: previous = -0.1 and y = 0.3 give
      // i - 0.75.
      lastCrossing = i - y / (y - previous);
      // cycles starts at -1, so the first crossing sets the start and 20 means twenty full
      // periods, 960 samples at 1000 Hz.
      if (++cycles == 0) firstCrossing = lastCrossing;
    }
    previous = y;
    peak = std::max(peak, std::fabs(y));
    if (i > 47000) late = std::max(late, std::fabs(y));
  }
  ASSERT_EQ(cycles, 20);
  EXPECT_NEAR(cycles * kRate / (lastCrossing - firstCrossing), 1000, 10);
  EXPECT_LT(peak, 2);
  EXPECT_GT(late, 0.1);  // still ringing after a second
}

// The ladder may sing on by itself, but no louder than what it was given.
TEST(MultiModeFilter, WhatRingsOnIsNoLouderThanTheSound) {
  for (int style : kStyles)
    for (int type : {kFilterLowPass, kFilterBandPass})
      for (double rate : {44100.0, 192000.0})
        for (int oversampling : {1, 2})
          for (double hz : {2000.0, 5000.0, 20000.0}) {
            if (style == kFilterNinetyDegrees && type == kFilterBandPass) continue;
            double cutoff = hz, resonance = 1;
            MultiModeFilter::PrepareStyle(style, rate, cutoff, resonance);
            MultiModeFilter filter;
            double rest = 0;
            for (int i = 0; i < int(0.4 * rate); ++i) {
              // The sine lasts 0.1 s; rest takes the peak of the last 0.05 s, which begin a
              // quarter of a second after it stopped.
              const double x = i < 0.1 * rate ? std::sin(2 * M_PI * 440 * i / rate) : 0;
              const double y =
                  filter.Process(x, type, style, cutoff, resonance, rate, oversampling);
              if (i > 0.35 * rate) rest = std::max(rest, std::fabs(y));
            }
            const double most = type == kFilterBandPass ? 2 : 1;  // which is that much louder
            EXPECT_LT(rest, most) << "style " << style << " type " << type << " at " << rate
                                  << " Hz, oversampling " << oversampling << ", cutoff " << hz;
          }
}

TEST(MultiModeFilter, BrokenInputLeavesSilenceBehind) {
  const double nan = std::numeric_limits<double>::quiet_NaN();
  for (int style : kStyles)
    for (int type : {kFilterLowPass, kFilterBandPass, kFilterHighPass}) {
      // The resonance of 90DEG rings on: it never sees the broken sample.
      const double resonance = style == kFilterNinetyDegrees ? 0 : 0.8;
      MultiModeFilter broken, fresh;
      const auto run = [&](MultiModeFilter& filter, double x) {
        return filter.Process(x, type, style, 3000, resonance, kRate, 2);
      };
      for (int i = 0; i < 50; ++i) run(broken, 0.5);
      EXPECT_EQ(run(broken, nan), 0) << "style " << style << " type " << type;
      int different = 0;
      // The comparison is exact: after the NaN the filter must behave like one that never ran, so
      // even a trace of the 50 samples before it counts as different.
      for (int i = 0; i < 50; ++i) different += run(broken, 0.1) != run(fresh, 0.1);
      EXPECT_EQ(different, 0) << "style " << style << " type " << type;
    }
}

TEST(MultiModeFilter, PreparesEachStyle) {
  struct Case {
    int style;
    double cutoff, resonance, preparedCutoff, preparedResonance;
  };
  // The ladder scales the resonance by 0.95 and stops at 0.45 * 48000 = 21600 Hz; the diode scales
  // the cutoff by 0.95 and the resonance by 0.9. The other two keep values inside their limits and
  // clamp the rest, such as 5 Hz to 10.
  for (const Case& c :
       {Case{kFilterLadder, 1000, 1, 1000, 0.95}, Case{kFilterLadder, 30000, 0.5, 21600, 0.475},
        Case{kFilterDiode, 1000, 1, 950, 0.9}, Case{kFilterStateVariable, 5, 0.99, 10, 0.99},
        Case{kFilterNinetyDegrees, 30000, 1, 20000, 0.99},
        Case{kFilterNinetyDegrees, 0, 0.5, 1, 0.5}}) {
    double cutoff = c.cutoff, resonance = c.resonance;
    MultiModeFilter::PrepareStyle(c.style, kRate, cutoff, resonance);
    EXPECT_DOUBLE_EQ(cutoff, c.preparedCutoff) << c.style;
    EXPECT_DOUBLE_EQ(resonance, c.preparedResonance) << c.style;
  }
}

TEST(MultiModeFilter, ResonanceCompensationJoinsItsLines) {
  using filter::LadderResonanceCompensation;
  EXPECT_EQ(LadderResonanceCompensation(1.0), 1.5);
  EXPECT_EQ(LadderResonanceCompensation(25000.0), 0.84);
  // Each value is set beside that of a frequency 0.01 % lower, so a gap shows where two lines
  // meet.
  for (double hz : {2000.0, 9000.0, 15500.0, 20000.0})
    EXPECT_NEAR(LadderResonanceCompensation(hz * 0.9999), LadderResonanceCompensation(hz), 0.01);
  EXPECT_NEAR(LadderResonanceCompensation(1999.0), 1, 0.01);
}

// Voices in step sound as they do one by one, also when they turn from one way to the other in the
// middle of a note.
TEST(FilterGroup, MatchesVoicesOneByOne) {
  constexpr int kFrames = 700, kVoices = 6;
  for (int style : kStyles)
    for (int type : {kFilterOff, kFilterLowPass, kFilterBandPass, kFilterHighPass})
      for (const auto& [rate, oversampling] : {std::pair(kRate, 1), {kRate, 4}, {2 * kRate, 4}})
        for (bool mono : {false, true}) {
          if (style == kFilterNinetyDegrees && type == kFilterBandPass) continue;
          FilterGroup group{.voices = kVoices,
                            .type = type,
                            .style = style,
                            .oversampling = oversampling,
                            .sampleRate = rate};
          MultiModeFilter alone[kVoices][2], together[kVoices][2];
          // The group works on the filters it points to, so their state lives on in together and
          // single calls can continue it.
          for (int v = 0; v < kVoices; ++v) {
            group.left[v] = &together[v][0];
            group.right[v] = &together[v][1];
          }
          static FilterGroupFrame left[kFrames], right[kFrames], cutoff[kFrames],
              resonance[kFrames];
          static double expected[kFrames][kVoices][2];
          for (int i = 0; i < kFrames; ++i)
            for (int v = 0; v < kFilterGroupVoices; ++v) {
              if (v >= kVoices) {  // columns without a voice
                left[i][v] = cutoff[i][v] = std::numeric_limits<double>::quiet_NaN();
                continue;
              }
              // Saws between quiet and far too loud; the cutoff rests at times.
              left[i][v] = (2 * std::fmod(0.007 * (v + 1) * i, 1.0) - 1) * 0.1 * (1 << v);
              right[i][v] = mono ? left[i][v] : -0.5 * left[i][v] + 0.1;
              // Voice 0 rises from 300 to 4300 Hz by frame 400 and then rests.
              cutoff[i][v] = 300 * (v + 1) + 10 * std::min(i, 400);
              // Voice 0 stays without resonance beside others that climb to 0.99 at frame 660.
              resonance[i][v] = v == 0 ? 0 : std::min(0.99, 0.0015 * i);
              // The expected output is made while left and right still hold the input, because
              // group.Process later writes its results over them.
              MultiModeFilter::ProcessStereo(alone[v][0], alone[v][1], left[i][v], right[i][v],
                                             expected[i][v][0], expected[i][v][1], type, style,
                                             cutoff[i][v], resonance[i][v], rate, nullptr,
                                             oversampling);
            }
          constexpr int kTurn = 251, kBack = 500;
          // Frames 0 to 250 run as a group, 251 to 499 one by one in place and the rest as a group
          // again, so a state that does not survive either handover shows as a difference.
          group.Process(left, mono ? nullptr : right, cutoff, resonance, kTurn);
          for (int i = kTurn; i < kBack; ++i)
            for (int v = 0; v < kVoices; ++v)
              MultiModeFilter::ProcessStereo(
                  together[v][0], together[v][1], left[i][v], right[i][v], left[i][v], right[i][v],
                  type, style, cutoff[i][v], resonance[i][v], rate, nullptr, oversampling);
          group.Process(left + kBack, mono ? nullptr : right + kBack, cutoff + kBack,
                        resonance + kBack, kFrames - kBack);
          double difference = 0;
          for (int i = 0; i < kFrames; ++i)
            for (int v = 0; v < kVoices; ++v) {
              difference = std::max(difference, std::fabs(left[i][v] - expected[i][v][0]));
              // In mono the group gets no right channel, so there is no right output to compare.
              if (!mono)
                difference = std::max(difference, std::fabs(right[i][v] - expected[i][v][1]));
            }
          EXPECT_LT(difference, 1e-9) << "style " << style << " type " << type << " oversampling "
                                      << oversampling << " rate " << rate << " mono " << mono;
        }
}

}  // namespace
}  // namespace zarvine
