#include "dsp/SpectralBlend.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <memory>
#include <vector>

namespace zarvine {
namespace {

// Two detuned partials, so that no frequency sits neatly in a bin.
double Carrier(int i) { return 0.5 * std::sin(0.0613 * i) + 0.2 * std::sin(0.411 * i + 1); }
double Modulator(int i) { return 0.4 * std::sin(0.223 * i); }

struct Output {
  std::vector<double> wet, fold;
};

// Left carries the two signals, right their negatives: the channels must not mix. `other`: where
// another sound may begin.
template <class A, class B>
Output Blend(int mode, int frames, A carrier, B modulator, int other = -1) {
  const auto state = std::make_unique<SpectralBlendState>();
  Output out;
  for (int i = 0; i < frames; ++i) {
    double left, right, foldLeft, foldRight;
    if (i == other) state->TakeOtherSound();
    state->Process(carrier(i), -carrier(i), modulator(i), -modulator(i), mode, left, right,
                   foldLeft, foldRight);
    EXPECT_NEAR(left, -right, 1e-5);
    out.wet.push_back(left);
    out.fold.push_back(foldLeft);
  }
  return out;
}

double Silence(int) { return 0; }

double Loudness(const std::vector<double>& samples, int from) {
  double sum = 0;
  for (size_t i = from; i < samples.size(); ++i) sum += samples[i] * samples[i];
  return std::sqrt(sum / (samples.size() - from));
}

TEST(SpectralBlend, SubtractingSilenceOnlyDelays) {
  const Output out = Blend(kSpectralSubtract, 4000, Carrier, Silence);
  for (int i = 0; i < 128; ++i) EXPECT_EQ(out.wet[i], 0);
  double error = 0;
  for (int i = 1024; i < 4000; ++i)
    error = std::max(error, std::fabs(out.wet[i] - Carrier(i - 512)));
  EXPECT_LT(error, 1e-4);
  RecordProperty("largest error", std::to_string(error));
  // The fold blend that goes with it is as late.
  for (int i = 640; i < 4000; ++i)
    ASSERT_NEAR(out.fold[i], BlendSamples(Carrier(i - 512), 0, kBlendFold), 1e-6);
}

// A note that begins at full level, as it may behind an envelope.
TEST(SpectralBlend, TheDelayedSoundTakesOverWithoutAStep) {
  const auto carrier = [](int i) { return 0.5 * std::cos(0.02 * i); };
  const Output out = Blend(kSpectralSubtract, 2000, carrier, Silence);
  for (int i = 1; i < 2000; ++i) {
    ASSERT_NEAR(out.fold[i], out.fold[i - 1], 0.03) << i;
    ASSERT_NEAR(out.wet[i], out.wet[i - 1], 0.03) << i;
  }
}

// Nothing hides any more what comes out 512 frames after a switch.
TEST(SpectralBlend, AnotherSoundBeginsWithoutAKink) {
  constexpr int kOther = 2000;
  for (double phase : {0.0, 1.0, 2.0, 3.0, 4.0, 5.0}) {
    const auto carrier = [&](int i) { return 0.5 * std::sin(0.07 * i + (i < kOther ? 0 : phase)); };
    const Output out = Blend(kSpectralSubtract, 4000, carrier, Silence, kOther);
    for (const auto& sound : {out.wet, out.fold})
      for (int i = kOther; i < 4000; ++i)  // the sine itself bends by 0.0025 a frame
        ASSERT_NEAR(sound[i - 2] - 2 * sound[i - 1] + sound[i], 0, 0.005) << phase << ", " << i;
  }
  const Output on = Blend(kSpectralSubtract, 4000, Carrier, Modulator);
  EXPECT_EQ(Blend(kSpectralSubtract, 4000, Carrier, Modulator, kOther).wet, on.wet);
}

TEST(SpectralBlend, SilentCarrierTakesTheModulatorOrStaysSilent) {
  const Output add = Blend(kSpectralAdd, 4000, Silence, Modulator);
  for (int i = 1024; i < 4000; ++i) ASSERT_NEAR(add.wet[i], Modulator(i - 512), 1e-4);
  EXPECT_LT(Loudness(Blend(kSpectralMultiply, 4000, Silence, Modulator).wet, 0), 1e-6);
  EXPECT_LT(Loudness(Blend(kSpectralSubtract, 4000, Silence, Modulator).wet, 0), 1e-4);
}

TEST(SpectralBlend, EachModeWorksOnTheMagnitudes) {
  // The same tone at two levels, each a share of full scale. The tone's own bin comes out as
  // expected, the quieter ones beside it only roughly in proportion.
  const double loud = 0.8, quiet = 0.3;
  struct Case {
    int mode;
    double carrier, modulator, expected;
  };
  for (const Case& c : {
           Case{kSpectralSubtract, loud, quiet, loud},  // lifted back to the carrier's level
           Case{kSpectralMultiply, quiet, quiet, quiet},
           Case{kSpectralMultiply, 0.1, 0.1, 4 * 0.01},  // by 12 dB at most
           Case{kSpectralDarken, quiet, loud, quiet},
           Case{kSpectralAdd, quiet, quiet, 0.6},
           Case{kSpectralAdd, loud, loud, 1},
           Case{kSpectralScreen, quiet, quiet, 0.51},
           Case{kSpectralLighten, quiet, loud, loud},
           Case{kSpectralOverlay, loud, loud, 0.92},
           Case{kSpectralHardLight, quiet, loud, 0.72},
           Case{kSpectralDifference, quiet, loud, 0.5},
       }) {
    const auto tone = [](double level) {
      return [level](int i) { return level * std::sin(2 * M_PI * 40 / 512 * i); };
    };
    const Output out = Blend(c.mode, 8192, tone(c.carrier), tone(c.modulator));
    EXPECT_NEAR(Loudness(out.wet, 1024) * std::sqrt(2), c.expected, 0.12)
        << kSpectralBlendModeTexts[c.mode].name << " " << c.carrier << " " << c.modulator;
  }
}

TEST(SpectralBlend, BrokenInputStartsItAfresh) {
  const auto state = std::make_unique<SpectralBlendState>();
  double wet, right, fold, foldRight;
  for (int i = 0; i < 2000; ++i) {
    const double x = i == 700 ? std::numeric_limits<double>::quiet_NaN() : Carrier(i);
    state->Process(x, x, 0, 0, kSpectralSubtract, wet, right, fold, foldRight);
    ASSERT_TRUE(std::isfinite(wet) && std::isfinite(fold)) << i;
  }
  EXPECT_NEAR(wet, Carrier(1999 - 512), 1e-4);
}

}  // namespace
}  // namespace zarvine
