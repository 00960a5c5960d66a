/*
 * Drives the envelope sample by sample through attack, decay, sustain and release and compares its
 * levels with worked ones. Envelope prepares and starts one, and After advances it in place, so
 * successive calls add up along the same note. Attacks rise in a straight line; decays and
 * releases close in exponentially and have 0.001 of their distance left when their time is over.
 */
#include "dsp/EnvelopeGenerator.h"

#include <gtest/gtest.h>

#include <cmath>
#include <vector>

namespace zarvine {

namespace {

EnvelopeGenerator Envelope(double attackMs, double decayMs, double releaseMs) {
  EnvelopeGenerator envelope("test");
  // The rate comes before the times, which become per-sample steps with it.
  envelope.sampleRate = 48000;
  envelope.SetTimeConstant(kEnvelopeAttack, attackMs);
  envelope.SetTimeConstant(kEnvelopeDecay, decayMs);
  envelope.SetTimeConstant(kEnvelopeRelease, releaseMs);
  envelope.StartNote();
  return envelope;
}

double After(EnvelopeGenerator& envelope, int samples, double sustain) {
  for (int i = 0; i < samples; ++i) envelope.Process(sustain);
  return envelope.GetOutput();
}

}  // namespace

TEST(EnvelopeGenerator, RisesFallsToTheSustainAndFadesFromThere) {
  EnvelopeGenerator envelope = Envelope(10, 100, 50);
  EXPECT_NEAR(After(envelope, 240, 0.5), 0.5, 1e-9);  // half of the attack
  After(envelope, 240, 0.5);
  EXPECT_EQ(envelope.GetStage(), kEnvelopeDecay);
  // 100 ms are 4800 samples; halfway there sqrt(0.001), about 0.032, of the way from 1 to 0.5
  // remains.
  EXPECT_NEAR(After(envelope, 2400, 0.5), 0.5 + 0.5 * std::sqrt(0.001), 1e-4);
  EXPECT_NEAR(After(envelope, 2400, 0.5), 0.5005, 1e-5);
  After(envelope, 4800, 0.5);
  EXPECT_EQ(envelope.GetStage(), kEnvelopeSustain);
  EXPECT_EQ(After(envelope, 1, 0.3), 0.3);  // the sustain may move

  envelope.StartRelease();
  EXPECT_TRUE(envelope.IsReleased());
  // The sustain of 0.9 must have no effect once the release has begun from 0.3.
  EXPECT_NEAR(After(envelope, 2400, 0.9), 0.3 * 0.001, 1e-6);
  After(envelope, 2400, 0.9);
  EXPECT_EQ(envelope.GetStage(), kEnvelopeIdle);
  EXPECT_EQ(envelope.GetOutput(), 0);
}

TEST(EnvelopeGenerator, ReleaseDuringTheAttackFallsFromWhereItStood) {
  EnvelopeGenerator envelope = Envelope(100, 100, 100);
  const double before = After(envelope, 1440, 1);
  envelope.StartRelease();
  // 30 of 100 ms of attack give about 0.3, and the release must start there rather than at full
  // level.
  EXPECT_NEAR(envelope.Process(1), before, 0.001);
  EXPECT_LT(envelope.GetOutput(), before);
}

TEST(EnvelopeGenerator, WithoutTimesItStaysFullUntilTheRelease) {
  EnvelopeGenerator envelope("test");
  envelope.StartNote();
  EXPECT_EQ(envelope.Process(0.5), 1);
  EXPECT_EQ(After(envelope, 100000, 0.5), 1);
  envelope.StartRelease();
  EXPECT_EQ(envelope.Process(0.5), 0);
  EXPECT_EQ(envelope.GetStage(), kEnvelopeIdle);
}

TEST(EnvelopeGenerator, TimesStayBetweenASampleAndAMinute) {
  EnvelopeGenerator shortest = Envelope(0, 0, 0), longest = Envelope(1e9, 1e9, 1e9);
  // A time of 0 counts as one sample at 44100 Hz, which at 48000 Hz gives a step of 0.91875.
  EXPECT_NEAR(shortest.attackIncrement, 44100.0 / 48000, 1e-9);
  EXPECT_NEAR(longest.attackIncrement, 1.0 / (60 * 48000), 1e-12);
  EXPECT_NEAR(std::pow(1 - longest.releaseCoefficient, 60.0 * 48000), 0.001, 1e-9);
  // A new rate makes the same time a new one.
  longest.sampleRate = 96000;
  longest.SetTimeConstant(kEnvelopeAttack, 1e9);
  EXPECT_NEAR(longest.attackIncrement, 1.0 / (60 * 96000), 1e-12);
}

TEST(EnvelopeGenerator, ASpanEqualsItsSamples) {
  EnvelopeGenerator single = Envelope(1, 5, 2), span = Envelope(1, 5, 2);
  std::vector<double> sustain(700), output(700);
  for (size_t i = 0; i < sustain.size(); ++i) sustain[i] = 0.4 + 0.0005 * double(i);
  // The attack of 1 ms ends after 48 samples, inside the span of 700 that follows the first 30.
  for (const int frames : {30, 700, 1, 64, 500, 20}) {  // the last three after the release
    if (frames == 64) {
      single.StartRelease();
      span.StartRelease();
    }
    span.Render(sustain.data(), output.data(), frames);
    for (int t = 0; t < frames; ++t) {
      ASSERT_EQ(output[size_t(t)], single.Process(sustain[size_t(t)])) << frames << ' ' << t;
    }
    EXPECT_EQ(span.lastOutput, single.lastOutput);
    EXPECT_EQ(span.stage, single.stage);
  }
  EXPECT_EQ(span.stage, kEnvelopeIdle);
}

TEST(EnvelopeGenerator, KnobPositionsAndTimesAreEachOthersInverse) {
  EXPECT_EQ(NormalizedToAttackTime(0), 0);
  EXPECT_DOUBLE_EQ(NormalizedToEnvelopeTime(0), 0.1);
  EXPECT_DOUBLE_EQ(NormalizedToEnvelopeTime(2), 9999.9);
  EXPECT_EQ(AttackTimeToNormalized(20000), 1);
  EXPECT_EQ(AttackTimeToNormalized(-1), 0);
  // An attack may be 0 but the other times start at 0.1, so 0 is clamped to the lowest position.
  EXPECT_EQ(EnvelopeTimeToNormalized(0), 0);
  for (const double position : {0.1, 0.5, 0.9}) {
    EXPECT_NEAR(AttackTimeToNormalized(NormalizedToAttackTime(position)), position, 1e-12);
    EXPECT_NEAR(EnvelopeTimeToNormalized(NormalizedToEnvelopeTime(position)), position, 1e-12);
  }
}

}  // namespace zarvine
