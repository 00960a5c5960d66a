/*
 * Checks reading a sample between its frames and stretching it in time without moving its pitch.
 * Known sines, chords or onsets go in, and the tests measure pitch, peak, steps between frames and
 * stray sound in what comes out. Stretching remembers its grains between calls in a StretchCache
 * or in the SpliceStretch itself, so each run starts with a new one. Listen does the measuring for
 * both kinds of stretching.
 */
#include "dsp/SampleReader.h"

#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <numbers>
#include <vector>

#include "dsp/SpliceStretch.h"
#include "dsp/StretchCache.h"

namespace zarvine {
namespace {

constexpr double kRate = 44100;

std::vector<float> Sine(double hz, int frames) {
  std::vector<float> samples(frames);
  for (int i = 0; i < frames; ++i)
    samples[i] = float(0.5 * std::sin(2 * std::numbers::pi * hz * i / kRate));
  return samples;
}

// Hands over bare pointers, so the vectors must outlive the reader. Without a second vector the
// right channel is null.
SampleReader View(const std::vector<float>& left, const std::vector<float>* right = nullptr) {
  return {left.data(), right ? right->data() : nullptr, int(left.size()), kRate, false};
}

// Frequency of a sound from its upward zero crossings, and its loudest sample.
struct Tone {
  double hz = 0, peak = 0;
};
Tone Listen(int frames, const std::function<double(int)>& sound) {
  double previous = 0, first = -1, last = -1;
  // The first crossing only starts the count, so n crossings make n - 1 cycles. At least two are
  // needed, or the division below has no distance to divide by.
  int cycles = -1;
  Tone tone;
  for (int i = 0; i < frames; ++i) {
    const double y = sound(i);
    if (previous < 0 && y >= 0) {
      // The crossing lies between two frames: from -0.1 at frame 9 to 0.3 at frame 10 it is at 10
      // - 0.3 / 0.4 = 9.25.
      last = i - y / (y - previous);
      if (++cycles == 0) first = last;
    }
    previous = y;
    tone.peak = std::max(tone.peak, std::fabs(y));
  }
  tone.hz = cycles * kRate / (last - first);
  return tone;
}

TEST(SampleReader, ReadsBetweenFramesAndStopsAtTheEnds) {
  const std::vector<float> samples = Sine(441, 130);
  SampleReader reader = View(samples);
  const auto read = [&](double x) { return reader.Read(reader.left, x); };
  const auto sine = [](double x) { return 0.5 * std::sin(2 * std::numbers::pi * 441 * x / kRate); };
  EXPECT_NEAR(read(50.3), sine(50.3), 1e-4);
  EXPECT_NEAR(read(0), samples.front(), 1e-7);
  EXPECT_FLOAT_EQ(read(129), samples.back());
  EXPECT_NEAR(read(129.5), samples.back(), 0.02);  // the last frame goes on
  // Places run from 0 up to, but not including, the frame count of 130; outside them, at NaN or
  // without a channel, silence is read.
  EXPECT_EQ(read(130), 0);
  EXPECT_EQ(read(-0.01), 0);
  EXPECT_EQ(read(std::nan("")), 0);
  EXPECT_EQ(reader.Read(reader.right, 2), 0);
  reader.reverse = true;
  EXPECT_FLOAT_EQ(read(0), samples.back());
  EXPECT_NEAR(read(9.5), sine(119.5), 1e-4);
}

TEST(SampleReader, StretchingKeepsThePitchWithoutClicks) {
  for (double hz : {55.0, 441.0, 1500.0}) {
    const std::vector<float> samples = Sine(hz, 4 * 44100);
    for (double speed : {0.5, 0.8, 1.0, 1.7}) {
      StretchCache cache;
      double previous = samples[4410], step = 0;
      const Tone tone = Listen(2 * 44100, [&](int i) {
        float left, right;
        SampleReader::ReadStretched(cache, View(samples), i, 1, 4410, speed, left, right);
        // A stretched mono sample sounds on both sides, unlike Read with a null channel.
        EXPECT_EQ(left, right);
        step = std::max(step, std::fabs(left - previous));
        return previous = left;
      });
      EXPECT_NEAR(tone.hz, hz, 0.01 * hz) << speed;
      EXPECT_NEAR(tone.peak, 0.5, 0.01) << hz << " Hz, speed " << speed;
      // A sine of peak 0.5 moves by at most pi * hz / rate a frame, 0.0314 at 441 Hz, and a splice
      // may add a tenth.
      EXPECT_LT(step, 1.1 * std::numbers::pi * hz / kRate) << hz << " Hz, speed " << speed;
    }
  }
}

TEST(SampleReader, StretchedItemEndsWithTheSample) {
  const std::vector<float> samples = Sine(441, 44100);
  StretchCache cache;
  float left, right;
  // At half speed, time 80000 lies at frame 40000 of 44100, and 88200 is the first past the end.
  SampleReader::ReadStretched(cache, View(samples), 80000, 1, 0, 0.5, left, right);
  EXPECT_TRUE(cache.valid);
  SampleReader::ReadStretched(cache, View(samples), 88200, 1, 0, 0.5, left, right);
  EXPECT_EQ(left, 0);
  EXPECT_FALSE(cache.valid);
}

TEST(SampleReader, GrainsStartOnOnsets) {
  std::vector<float> samples = Sine(441, 44100);
  constexpr int kOnset = 20000;
  std::fill_n(samples.begin(), kOnset, 0.0f);
  for (bool reverse : {false, true}) {
    std::vector<float> stored = samples;
    // Stored backwards and read in reverse, the onset is at the same place for the reader.
    if (reverse) std::reverse(stored.begin(), stored.end());
    SampleReader view = View(stored);
    view.reverse = reverse;
    EXPECT_NEAR(SampleReader::FindTransient(view, 19000, 21000), kOnset, 16);
    EXPECT_EQ(SampleReader::FindTransient(view, 0, 15), -1);
    EXPECT_EQ(SampleReader::FindTransient(view, 22000, 44100), -1);  // a steady tone has none

    // The grain that reaches the onset begins there and is soon at full level.
    StretchCache cache;
    float left, right;
    double time = 2 * kOnset - 2000;
    // At half speed the onset is heard at twice its place; the upper limit ends the loop if no
    // grain starts there.
    while (!cache.startOnTransient && time < 2 * kOnset + 2000)
      SampleReader::ReadStretched(cache, view, time++, 1, 0, 0.5, left, right);
    EXPECT_NEAR(cache.newStart, kOnset, 16);
    for (int i = 0; i < 90; ++i)
      SampleReader::ReadStretched(cache, view, time++, 1, 0, 0.5, left, right);
    // Exact equality shows that after 90 frames, about 2 ms, nothing of the grain before is left
    // in the mix.
    EXPECT_FLOAT_EQ(left, view.Read(view.left, cache.newStart + 90));
  }
}

// Chords and basses are full of places that look like onsets.
TEST(SampleReader, StretchingMusicLeavesNoClicks) {
  struct {
    double hz[4], decay, seconds;
  } const cases[] = {{{220, 277, 330, 440}, 1.5, 1}, {{41, 82, 123, 164}, 8, 0.25}};
  for (const auto& music : cases) {
    std::vector<float> samples(4 * 44100);
    double largest = 0;
    for (size_t i = 1; i < samples.size(); ++i) {
      const double t = std::fmod(i / kRate, music.seconds);
      for (double hz : music.hz)
        samples[i] += float(0.2 * std::min(1.0, t / 0.005) * std::exp(-music.decay * t) *
                            std::sin(2 * std::numbers::pi * hz * t));
      largest = std::max(largest, std::fabs(double(samples[i]) - samples[i - 1]));
    }
    for (double speed : {0.7, 0.9, 1.3}) {
      StretchCache cache;
      float previous = 0, left, right;
      for (int i = 0; i < 3 * 44100; ++i) {
        SampleReader::ReadStretched(cache, View(samples), i, 1, 0, speed, left, right);
        ASSERT_LT(std::fabs(left - previous), 1.7 * largest)
            << music.hz[0] << ' ' << speed << ' ' << i;
        previous = left;
      }
    }
  }
}

TEST(SampleReader, SinesOfAnotherRateStayClean) {
  const std::vector<float> samples = Sine(15000, 44100);
  const SampleReader reader = View(samples);
  double sine = 0, cosine = 0, all = 0;
  for (int i = 0; i < 36000; ++i) {
    const double angle = 2 * std::numbers::pi * 15000 * i / 48000;
    const double x = reader.Read(reader.left, 1000 + i * kRate / 48000);
    sine += x * std::sin(angle) / 18000;
    cosine += x * std::cos(angle) / 18000;
    all += x * x / 36000;
  }
  // Over 36000 frames the tone makes 11250 whole cycles, so sine and cosine are its two
  // amplitudes, whatever its phase, and half the sum of their squares is its power. The remainder
  // is what reading added.
  const double rest = all - (sine * sine + cosine * cosine) / 2;
  EXPECT_LT(10 * std::log10(rest / all), -60);
}

// Searching costs as much as hundreds of frames, so heads that start together take turns.
TEST(SpliceStretch, StaggeredHeadsSearchAtDifferentTimes) {
  for (double stagger : {0.0, 0.25, 0.5}) {
    int searches = 0, first = 0;
    SpliceStretch stretch;
    stretch.stagger = stagger;
    for (int i = 0; i < 882; ++i) {
      const SplicePositions at =
          stretch.Step(2 * i, 1, 2, kRate, [&](int, int count, float* buffer) {
            ++searches;
            std::fill_n(buffer, count, 1.0f);
            return buffer;
          });
      ASSERT_TRUE(i > 0 || at.oldPos == at.newPos);
      // Counts the frames before the first search: all 882 without stagger, 441 with 0.5.
      first += searches == 0;
    }
    EXPECT_NEAR(first, 882 * (1 - stagger), 1);
  }
}

TEST(SpliceStretch, KeepsThePitchAtAnySpeedAndDirection) {
  const std::vector<float> samples = Sine(441, 4 * 44100);
  const auto read = [&](double x) {
    const int i = int(std::clamp(x, 0.0, samples.size() - 2.0));
    return samples[i] + (samples[i + 1] - samples[i]) * (x - i);
  };
  const auto framesAt = [&](int first, int count, float* buffer) {
    for (int i = 0; i < count; ++i) buffer[i] = float(read(first + i));
    return buffer;
  };
  struct Case {
    double start, speed, pitch;
  };
  // The last case runs backwards from frame 170000: two frames back each step for the place, one
  // for the pitch.
  for (const Case& c : {Case{0, 2, 1}, Case{0, 0.5, 1}, Case{0, 1, 1.5}, Case{170000, -2, -1}}) {
    SpliceStretch stretch;
    const Tone tone = Listen(44100, [&](int i) {
      const SplicePositions at =
          stretch.Step(c.start + c.speed * i, c.pitch, c.speed, kRate, framesAt);
      // Grains may stray from the wanted place by 1764 frames at most, so errors must not add up
      // over the second.
      EXPECT_NEAR(at.newPos, c.start + c.speed * i, 2 * 882) << i;
      return std::lerp(read(at.oldPos), read(at.newPos), at.weight);
    });
    EXPECT_NEAR(tone.hz, 441 * std::fabs(c.pitch), 1) << c.speed;
    EXPECT_NEAR(tone.peak, 0.5, 0.02) << c.speed;
  }
}

}  // namespace
}  // namespace zarvine
