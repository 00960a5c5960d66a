/*
 * Checks a vocoder in its two halves. BandpassBank splits the modulator into bands and writes
 * their levels over time to the envelopes; CarrierBandBank then lets the carrier through by those
 * levels and writes the result over the carrier's own lanes. Envelopes must therefore be filled
 * before the carrier is processed. The filters go on ringing from one call to the next, and the
 * tests either rely on this or clear it with Init or a new bank.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <limits>
#include <memory>
#include <vector>

#include "dsp/BandpassBank.h"
#include "dsp/CarrierBandBank.h"

namespace zarvine {

namespace {

constexpr double kRate = 48000;
constexpr int kFrames = 4800;
constexpr double kFollowed = 0.92;  // of a sine's peak, by the default attack and release

std::vector<double> Sine(double hz, double level = 1) {
  std::vector<double> lane(kFrames);
  for (int t = 0; t < kFrames; ++t) lane[size_t(t)] = level * std::sin(2 * M_PI * hz * t / kRate);
  return lane;
}

double Loudest(const std::vector<double>& lane) {  // once it has settled
  double peak = 0;
  for (size_t t = kFrames / 2; t < kFrames; ++t) peak = std::max(peak, std::abs(lane[t]));
  return peak;
}

class Vocoder : public testing::Test {
 protected:
  Vocoder() {
    envelopes.Resize(kFrames);
    carrier.Init();
  }
  void Analyze(const std::vector<double>& left, const std::vector<double>& right) {
    analysis.AnalyzeEnvelopes(left.data(), right.data(), 0, kFrames, kRate, envelopes, 0, 0, 0.99);
  }
  // Reads the last frame, when the envelope has had 100 ms to settle.
  double Level(int band, int channel = 0) { return envelopes.Level(kFrames - 1, channel, band); }
  // Overwrites both lanes. The sidechain for sibilance is silent on the left and holds `modulator`
  // on the right.
  void Carry(std::vector<double>& left, std::vector<double>& right, double sibilance = 0) {
    carrier.Process(left.data(), right.data(), 0, kFrames, envelopes, kRate, sibilance,
                    silence.data(), modulator.data());
  }

  BandpassBank analysis;
  CarrierBandBank carrier{};
  VocoderEnvelopes envelopes;
  std::vector<double> silence = std::vector<double>(kFrames), modulator = Sine(9000);
};

}  // namespace

TEST_F(Vocoder, BandsLieAtEqualStepsOfPitch) {
  // The count is held between 4 and 110. The top band lies at 12000 Hz, or at 0.45 of the rate if
  // that is lower: 9922.5 at 22050.
  struct {
    int wanted, count;
    double rate, top;
  } const cases[] = {{8, 8, 44100, 12000}, {2, 4, 22050, 9922.5}, {200, 110, 96000, 12000}};
  for (const auto& c : cases) {
    analysis.SetBandCount(c.wanted);
    analysis.Tune(1, c.rate);
    ASSERT_EQ(analysis.BandCount(), c.count);
    EXPECT_DOUBLE_EQ(analysis.Centre(0), 100);
    EXPECT_NEAR(analysis.Centre(c.count - 1), c.top, 1e-6);
    const double ratio = std::pow(c.top / 100, 1.0 / (c.count - 1));
    EXPECT_NEAR(analysis.Centre(2) / analysis.Centre(1), ratio, 1e-9);
    // The bands meet half a step from their centres, so their width is centre * (ratio - 1) /
    // sqrt(ratio). Eight bands up to 12000 Hz have a ratio of 1.98 and a Q of 1.43.
    EXPECT_NEAR(analysis.Q(), std::sqrt(ratio) / (ratio - 1), 1e-9);
  }
}

TEST_F(Vocoder, EnvelopesFollowTheBandThatSounds) {
  analysis.SetBandCount(24);
  analysis.Tune(1, kRate);
  const double centre = analysis.Centre(10);
  Analyze(Sine(centre, 0.5), Sine(centre, 0.25));
  EXPECT_NEAR(Level(10, 0), 0.5 * kFollowed, 0.01);
  EXPECT_NEAR(Level(10, 1), 0.25 * kFollowed, 0.01);
  EXPECT_LT(Level(0), 0.02);
  EXPECT_LT(Level(20), 0.02);

  // An octave up, the same band answers to twice the frequency.
  analysis.Tune(2, kRate);
  Analyze(Sine(2 * centre, 0.5), silence);
  EXPECT_NEAR(Level(10, 0), 0.5 * kFollowed, 0.01);
  EXPECT_NEAR(Level(10, 1), 0.5 * kFollowed, 0.01);  // the silent side takes the other one's sound
}

TEST_F(Vocoder, BadInputDoesNotStayInTheAnalysis) {
  std::vector<double> bad = Sine(500);
  bad[100] = std::numeric_limits<double>::quiet_NaN();
  Analyze(bad, bad);
  // NaN in a filter would feed itself for ever, so this piece has to end in silence and the next
  // one be followed as usual.
  EXPECT_EQ(Level(3), 0);
  analysis.Tune(1, kRate);
  Analyze(Sine(analysis.Centre(3)), silence);
  EXPECT_NEAR(Level(3), kFollowed, 0.01);
}

TEST_F(Vocoder, TheCarrierSoundsOnlyInTheModulatorsBands) {
  for (const auto& [bands, leak] : {std::pair{8, 0.35}, {110, 0.05}}) {  // few bands are wide
    // A new bank, so that nothing of the case before still rings.
    analysis = BandpassBank();
    analysis.SetBandCount(bands);
    analysis.Tune(1, kRate);
    const double centre = analysis.Centre(bands / 2);
    Analyze(Sine(centre), Sine(centre));
    carrier.Init();
    carrier.SetBandCount(bands);
    std::vector<double> same = Sine(centre), other = Sine(analysis.Centre(1));
    Carry(same, other);
    EXPECT_GT(Loudest(same), 2) << bands;
    EXPECT_LT(Loudest(other), leak * Loudest(same)) << bands;
  }
  envelopes = VocoderEnvelopes();  // silence
  envelopes.Resize(kFrames);
  std::vector<double> left = Sine(700), right = left;
  Carry(left, right);
  EXPECT_EQ(Loudest(left), 0);
}

TEST_F(Vocoder, SibilanceAddsTheHighsOfTheSidechain) {
  std::vector<double> left = silence, right = silence;
  // No sound was analysed, so the envelopes are zero and sibilance alone can be heard.
  Carry(left, right, 0.5);  // the sidechain is silent on the left
  EXPECT_EQ(Loudest(left), 0);
  EXPECT_GT(Loudest(right), 0.25);
  modulator = Sine(100);
  // Each assignment refills a lane that the last call overwrote and hands it on by reference.
  Carry(left = silence, right = silence, 0.5);
  EXPECT_LT(Loudest(right), 0.01);
}

TEST_F(Vocoder, SibilanceIsNoLouderAtLowSampleRates) {
  for (const double rate : {44100.0, 22050.0, 16000.0}) {
    std::vector<double> left = silence, right = silence;
    // 2.8 radians a frame is 0.89 of half the rate whichever rate it is, 7130 Hz at 16000, so the
    // loudness must agree too.
    for (int t = 0; t < kFrames; ++t) modulator[size_t(t)] = std::sin(2.8 * t);
    carrier.Init();
    carrier.Process(left.data(), right.data(), 0, kFrames, envelopes, rate, 1, silence.data(),
                    modulator.data());
    EXPECT_NEAR(Loudest(right), 0.68, 0.05) << rate;
  }
}

// What rings in the old bands must not sound through the new ones.
TEST_F(Vocoder, BandsMoveUnderANoteWithoutABurst) {
  for (const bool leaps : {false, true}) {
    Analyze(Sine(700), Sine(700));
    carrier.Init();
    std::vector<double> left = Sine(150), right = left;
    Carry(left, right);
    const double before = Loudest(left);
    if (!leaps) carrier.SetBandCount(110);
    carrier.Rescale(leaps ? 16 : 1, kRate);
    left = right = Sine(150);
    Carry(left, right);
    // Looks at the whole lane, since Loudest skips the first half, where a burst would come.
    EXPECT_LT(*std::max_element(left.begin(), left.end()), 2 * before) << leaps;
  }
}

// In one piece or in many, after a new start or not, with old sound or without.
TEST_F(Vocoder, SpansJoinAndANewNoteStartsClean) {
  Analyze(Sine(700), Sine(700));
  std::vector<double> whole = Sine(700), wholeRight = whole;
  Carry(whole, wholeRight, 1);
  carrier.Init();
  std::vector<double> left = Sine(700), right = left;
  for (int t = 0; t < kFrames; t += 100) {
    carrier.Rescale(1, kRate);
    // The carrier pointers move with the span, while the sidechain is passed from its start and t
    // gives the place.
    carrier.Process(&left[size_t(t)], &right[size_t(t)], t, 100, envelopes, kRate, 1,
                    silence.data(), modulator.data());
  }
  // Compared exactly: neither the splitting nor a Rescale that changes nothing may alter a bit.
  EXPECT_EQ(left, whole);
  EXPECT_EQ(right, wholeRight);
}

TEST_F(Vocoder, BadInputSilencesTheCarrierOnlyForAMoment) {
  Analyze(Sine(700), Sine(700));
  std::vector<double> left = Sine(700), right = left;
  left[1000] = std::numeric_limits<double>::infinity();
  Carry(left, right);
  // The second half, after the infinity, is silent, the frame just before it is kept, and the next
  // piece sounds again.
  EXPECT_EQ(Loudest(left), 0);
  EXPECT_NE(left[999], 0);
  left = right = Sine(700);
  Carry(left, right);
  EXPECT_GT(Loudest(left), 0.1);
}

}  // namespace zarvine
