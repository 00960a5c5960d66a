/*
 * Checks the LFO on its own and as an engine's shared one. Lfo prepares a generator at a low
 * sample rate and After ticks it on, so that expected phases follow from counting samples: at 10
 * Hz a cycle lasts 100. Single ticks and rendered spans must agree, because both advance the same
 * phase, random counter and envelope. SharedLfoTest renders block after block with
 * RenderSharedLfo, which ties the phase to the song's beat position, and moves that position on
 * itself.
 */
#include "dsp/LfoGenerator.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <vector>

#include "dsp/CustomShape.h"
#include "dsp/SharedLfo.h"

namespace zarvine {

namespace {

constexpr double kRate = 1000;  // low, so that a cycle has few samples

LfoGenerator Lfo(int shape, double hz = 10) {
  LfoGenerator lfo;
  lfo.shape = shape;
  lfo.rate = hz;
  lfo.gain = 1;
  lfo.SetSampleRate(kRate);
  lfo.Retrigger(true, 0, 0, 0);
  // UpdateRate turns rate, rateMod, sync and the tempo into rateHz, so a test that changes one of
  // them and then ticks calls it again.
  lfo.UpdateRate(120);
  return lfo;
}

double After(LfoGenerator& lfo, int samples, const double* custom = nullptr) {
  for (int i = 0; i < samples; ++i) lfo.Tick(kRate, custom, true);
  return lfo.output;
}

}  // namespace

TEST(LfoGenerator, RatesFollowTheKnobOrTheTempo) {
  LfoGenerator lfo = Lfo(kLfoSine);
  // Synced, 2.1 gives 8 Hz at a tempo of 120 and 4 Hz at 60, while a tempo of 10 counts as 120.
  struct {
    double rate, mod, tempo;
    bool sync;
    double hz;
  } const cases[] = {
      {10, 0, 120, false, 10},   {10, -2, 120, false, 0.1},     {0.1, 2, 120, false, 100},
      {2.1, 0, 120, true, 8},    {2.1, 0, 60, true, 4},         {2.1, 0, 10, true, 8},
      {100, 0, 120, true, 2048}, {0.1, 0, 120, true, 2.0 / 32},
  };
  for (const auto& c : cases) {
    lfo.rate = c.rate;
    lfo.rateMod = c.mod;
    lfo.sync = c.sync;
    lfo.UpdateRate(c.tempo);
    EXPECT_NEAR(lfo.rateHz, c.hz, c.hz * 1e-9) << c.rate << ' ' << c.sync;
  }
}

// Cycles that last a whole number of samples end with the same one, however the sums are rounded.
TEST(LfoGenerator, JumpsAtTheSameSampleInPiecesOfAnySize) {
  for (int shape : {kLfoSawUp, kLfoRandomSquare}) {
    std::vector<double> outputs[2];
    for (int k : {0, 1}) {
      LfoGenerator lfo = Lfo(shape, 2.5);
      const int piece = k ? 7 : 64;
      outputs[k].resize(7 * 64 * 100);
      // One cycle lasts 400 samples, which neither 7 nor 64 divides, so cycles also end inside a
      // piece; a jump one sample off would differ by nearly 2 in the saw.
      for (size_t t = 0; t < outputs[k].size(); t += size_t(piece)) {
        lfo.Render(kRate, nullptr, &outputs[k][t], piece);
      }
    }
    for (size_t t = 0; t < outputs[0].size(); ++t) {
      ASSERT_NEAR(outputs[0][t], outputs[1][t], 1e-6) << shape << ' ' << t;
    }
  }
}

TEST(LfoGenerator, ShapesGainMirrorAndCustomTable) {
  LfoGenerator sine = Lfo(kLfoSine);
  EXPECT_NEAR(After(sine, 25), 1, 1e-6);
  sine.gain = 0.5;
  sine.mirror = true;
  // 100 more samples are one full cycle, so the phase is again at the peak.
  EXPECT_NEAR(After(sine, 100), -0.5, 1e-6);

  LfoGenerator saw = Lfo(kLfoSawUp);
  saw.mirror = true;                        // mirrored in time by whoever chooses the shape
  EXPECT_NEAR(After(saw, 1), -0.98, 1e-6);  // the first sample is not smoothed
  // A tenth of the last output, -0.98, and nine tenths of the new value, 2 * 0.02 - 1 = -0.96.
  EXPECT_NEAR(After(saw, 1), -0.098 - 0.864, 1e-6);

  CustomShape shape;
  shape.points = {{0, 0.25}, {1, 0.25}};
  shape.RebuildTable();
  shape.RefreshAudioTable();
  LfoGenerator custom = Lfo(kLfoCustom);
  EXPECT_NEAR(After(custom, 30, shape.AudioTable()), 0.25, 1e-9);
  EXPECT_NEAR(After(custom, 95), 1, 1e-6);  // a sine without a table
  LfoGenerator unknown = Lfo(42);
  EXPECT_EQ(After(unknown, 10), 0);
}

TEST(LfoGenerator, ASpanEqualsItsSamples) {
  for (int shape = 0; shape < kLfoShapes; ++shape) {
    SCOPED_TRACE(shape);
    LfoGenerator single = Lfo(shape, 37);
    single.envAmount = 0.7;
    single.attackMs = 50;
    single.mirror = true;
    single.startPhase = 0.3;
    single.Retrigger(true, 0, 0, 0);
    // Copying after Retrigger gives both the same state; the 0 among the sizes must then leave it
    // untouched.
    LfoGenerator span = single;
    for (const int frames : {1, 100, 64, 7, 0, 200}) {
      std::vector<double> output(static_cast<size_t>(frames));
      span.Render(kRate, nullptr, output.data(), frames);
      for (int t = 0; t < frames; ++t) {
        ASSERT_NEAR(output[size_t(t)], single.Tick(kRate, nullptr, true), 1e-9)
            << frames << ' ' << t;
      }
      EXPECT_NEAR(span.output, single.output, 1e-9);
      EXPECT_NEAR(span.phase, single.phase, 1e-12);
      EXPECT_EQ(span.randomCounter, single.randomCounter);
      span.startPhaseMod = single.startPhaseMod = frames == 100 ? 0.2 : 0;
    }
  }
}

TEST(LfoGenerator, NoiseGlidesFromOneRandomValueToTheNext) {
  LfoGenerator lfo = Lfo(kLfoNoise);
  EXPECT_NEAR(lfo.Tick(kRate, nullptr, false), RandomHash(0), 1e-9);
  // Halfway through a cycle of 100 samples the glide stands at the mean of its two values.
  EXPECT_NEAR(After(lfo, 50), (RandomHash(0) + RandomHash(1)) / 2, 1e-5);
  EXPECT_NEAR(After(lfo, 100), (RandomHash(1) + RandomHash(2)) / 2, 1e-5);
  LfoGenerator square = Lfo(kLfoRandomSquare);
  EXPECT_NEAR(After(square, 150), RandomHash(1), 1e-6);
  for (const int number : {0, 1, 12345, 0x3fffffff, -1}) EXPECT_LE(std::abs(RandomHash(number)), 1);
}

TEST(LfoGenerator, HoldRunsOneCycleAfterEachStart) {
  LfoGenerator lfo = Lfo(kLfoSawUp);
  lfo.hold = true;
  for (int note = 0; note < 2; ++note) {
    lfo.Retrigger(true, 0.3, 0, 0);
    // The second note passes only if Retrigger clears holdFinished and begins the cycle again.
    After(lfo, 99);
    EXPECT_FALSE(lfo.holdFinished);
    EXPECT_NEAR(After(lfo, 500), 1, 1e-6);
    EXPECT_TRUE(lfo.holdFinished);
  }
}

TEST(LfoGenerator, NotesRestartOrGoOnAsTheSettingsSay) {
  // With retriggering off, a starting note restarts the sine but not the noise; in both hold rows
  // the LFO restarts at random although noteOn is false.
  struct {
    int shape, mode;
    bool hold, perNoteRandom, noteOn;
    bool restarts, random;
  } const cases[] = {
      {kLfoSine, kLfoRetrigOff, false, false, false, false, false},
      {kLfoSine, kLfoRetrigOff, false, false, true, true, false},
      {kLfoSine, kLfoRetrig, false, false, false, true, false},
      {kLfoSine, kLfoRetrigPRate, false, false, true, false, false},
      {kLfoSine, kLfoRetrigPRate, false, true, false, true, true},
      {kLfoSine, kLfoRetrigOff, true, true, false, true, true},
      {kLfoNoise, kLfoRetrigOff, false, true, true, false, false},
      {kLfoNoise, kLfoRetrig, false, false, false, true, false},
      {kLfoNoise, kLfoRetrig, false, true, false, true, true},
      {kLfoNoise, kLfoRetrigOff, true, false, false, true, true},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << &c - cases);
    LfoGenerator lfo = Lfo(c.shape);
    lfo.retrigMode = c.mode;
    lfo.hold = c.hold;
    lfo.perNoteRandom = c.perNoteRandom;
    // Without a restart the phase becomes 0.625 and the noise counter 5. A random restart must
    // change when 77 becomes 78, while a plain one begins at 0 both times.
    lfo.Retrigger(c.noteOn, 0.625, 77, 5);
    const bool isNoise = c.shape == kLfoNoise;
    EXPECT_EQ(lfo.phase == 0.625, !c.restarts);
    EXPECT_TRUE(c.restarts || !isNoise || lfo.randomCounter == 5);
    if (c.restarts) {
      EXPECT_EQ((isNoise ? lfo.randomCounter : lfo.phase) != 0, c.random);
      const double first = isNoise ? lfo.randomCounter : lfo.phase;
      lfo.Retrigger(c.noteOn, 0.625, 78, 5);
      EXPECT_EQ((isNoise ? lfo.randomCounter : lfo.phase) != first, c.random);
    }
    EXPECT_EQ(lfo.envelope.GetStage(), kEnvelopeAttack);
  }
}

TEST(LfoGenerator, EnvelopeFadesItAndModulatedTimesEndWithTheModulation) {
  LfoGenerator lfo = Lfo(kLfoSquare);
  lfo.envAmount = 0.5;
  lfo.attackMs = 200;
  lfo.UpdateRate(120);
  const double plain = lfo.envelope.attackIncrement;
  // 20 of 200 samples of attack give 0.1; an amount of 0.5 fades half of the square, which leaves
  // 0.55.
  EXPECT_NEAR(After(lfo, 20), 0.5 * 0.1 + 0.5, 1e-6);
  lfo.attackMod = 2;
  lfo.UpdateRate(120);
  EXPECT_NEAR(lfo.envelope.attackIncrement, 1 / (5 * kRate), 1e-12);
  lfo.attackMod = 0;
  lfo.UpdateRate(120);
  EXPECT_EQ(lfo.envelope.attackIncrement, plain);
}

TEST(LfoGenerator, RecoversFromValuesThatAreNotNumbers) {
  LfoGenerator lfo = Lfo(kLfoSine);
  lfo.startPhaseMod = lfo.rateMod = std::numeric_limits<double>::quiet_NaN();
  lfo.UpdateRate(120);
  EXPECT_EQ(After(lfo, 10), 0);
  lfo.startPhaseMod = lfo.rateMod = 0;
  lfo.UpdateRate(120);
  // Had the ten broken samples moved the phase, this would read sin(2 * pi * 0.35), about 0.81.
  EXPECT_NEAR(After(lfo, 25), 1, 1e-3);
}

// An engine's LFO over several blocks.
class SharedLfoTest : public testing::Test {
 protected:
  // Advances beatPosition by the block just rendered, 0.2 beats for 100 frames at 120, so calls
  // join up unless a test moves it.
  void Render(int frames) {
    block.frames = frames;
    block.sampleRate = kRate;
    output.resize(size_t(frames));
    RenderSharedLfo(lfo, block, noteOns, output.data());
    block.beatPosition += frames * block.tempo / 60 / kRate;
  }

  LfoGenerator lfo = Lfo(kLfoSawUp, 1);
  SharedLfoBlock block;
  std::vector<int> noteOns;
  std::vector<double> output;
};

TEST_F(SharedLfoTest, FollowsTheSongAndItsJumps) {
  block.beatPosition = 20.5;  // 10.25 s
  Render(1);
  EXPECT_NEAR(lfo.phase, 0.25, 1e-9);
  for (int i = 0; i < 10; ++i) Render(100);
  EXPECT_NEAR(lfo.phase, 0.25, 1e-3);
  // The counter holds the whole cycles since the song began: 1 Hz up to 11.25 s.
  EXPECT_EQ(lfo.randomCounter, 11);
  block.beatPosition = 3;  // back to 1.5 s
  Render(1);
  EXPECT_NEAR(lfo.phase, 0.5, 1e-9);
  // A new rate bends the phase towards the song's without a jump.
  lfo.rate = 1.3;
  double last = lfo.phase, largest = 0;
  for (int i = 0; i < 6000; ++i) {
    Render(1);
    const double step = lfo.phase - last;
    // Taking off the floor turns the wrap from nearly 1 to 0 into a small step, and a step
    // backwards into one near 1 that fails.
    largest = std::max(largest, step - std::floor(step));
    last = lfo.phase;
  }
  EXPECT_LT(largest, 0.002);
  // 2 / kRate beats are one frame at 120, taken off since Render has already moved on; at half a
  // second a beat, halving turns beats into seconds.
  const double song = 1.3 * (block.beatPosition - 2 / kRate) / 2;
  EXPECT_NEAR(lfo.phase, song - std::floor(song), 1.3 / kRate + 1e-4);  // up to a frame ahead
}

TEST_F(SharedLfoTest, RunsOnWhileTheTempoChanges) {
  for (const bool sync : {false, true}) {
    lfo.sync = sync;
    lfo.rate = sync ? 2.1 : 1;  // "1/4": two cycles a beat
    block.beatPosition = 200;
    lfo.syncInitialised = false;
    for (block.tempo = 120; block.tempo > 60; block.tempo -= 0.1) {
      const double last = lfo.phase;
      // Dividing beats by the new tempo alone would move beat 200 from 100 s to 100.08 s, a leap
      // of 0.08 cycles at 1 Hz against a steady 0.001.
      Render(1);
      const double step = lfo.phase - last, steady = lfo.rateHz / kRate;
      if (block.tempo == 120) continue;
      ASSERT_NEAR(step - std::floor(step), steady, 0.2 * steady) << sync;
    }
    if (!sync) continue;
    const double place = 4 * block.beatPosition;
    EXPECT_NEAR(lfo.phase, place - std::floor(place), 0.05);
  }
}

TEST_F(SharedLfoTest, SwingStretchesTheFirstCycleOfEachPair) {
  lfo.sync = true;
  lfo.rate = 2.1;  // "1/4": 8 Hz
  block.swing = 0.5;
  // 1.3 cycles long, so its middle comes after 0.65.
  block.beatPosition = 2 * 0.65 / 8;
  Render(1);
  EXPECT_NEAR(lfo.phase, 0.5, 1e-9);
  // The second cycle of a pair lasts 0.7, so its middle is 0.35 after the first one's 1.3; 2 / 8
  // turns cycles into beats.
  block.beatPosition = 2 * (8 + 1.3 + 0.35) / 8;
  Render(1);
  EXPECT_NEAR(lfo.phase, 0.5, 1e-9);
}

TEST_F(SharedLfoTest, NotesRestartItAtTheirFrame) {
  lfo.retrigMode = kLfoRetrig;
  // Two notes may share a frame, and 250 lies beyond this block of 100 and must do nothing in it.
  noteOns = {10, 10, 40, 250};
  Render(100);
  EXPECT_NEAR(output[9], 2 * 0.01 - 1, 2e-3);
  EXPECT_NEAR(output[10], 2 * 0.001 - 1, 1e-9);
  EXPECT_NEAR(output[40], 2 * 0.001 - 1, 1e-9);
  EXPECT_NEAR(output[99], 2 * 0.060 - 1, 2e-3);

  // A note that becomes known late changes only what follows it.
  noteOns = {10, 10, 40, 70};
  const std::vector<double> before = output;
  block.first = 70;
  Render(100);
  EXPECT_TRUE(std::equal(output.begin(), output.begin() + 70, before.begin()));
  EXPECT_NEAR(output[70], 2 * 0.001 - 1, 1e-9);
  EXPECT_NEAR(output[99], 2 * 0.030 - 1, 2e-3);
}

TEST_F(SharedLfoTest, OtherLfosMoveItsPhaseSampleBySample) {
  lfo.startPhaseMod = 0.25;
  const std::vector<double> first(2000, 0.5), second(2000, 1);
  block.phaseSources[0] = {first.data(), 0.5};
  block.phaseSources[1] = {second.data(), 0.1};
  block.phaseSourceCount = 2;
  Render(2000);
  // The sources add 0.5 * 0.5 and 1 * 0.1; these must not be stored in startPhaseMod, or each
  // block would add them again.
  EXPECT_NEAR(lfo.phaseOffset, 0.25 + 0.25 + 0.1, 1e-9);
  EXPECT_EQ(lfo.startPhaseMod, 0.25);
}

}  // namespace zarvine
