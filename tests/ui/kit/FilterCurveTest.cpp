/*
 * Compares the filter curve that is drawn with what the synth really renders. Each test first
 * plays with the filter off as a reference, then with it on, and the ratio of the two levels in dB
 * must lie within 0.5 of the curve. Curve and sound come from the same parameters of the first
 * block, so neither can drift from the other unnoticed.
 */
#include "ui/kit/FilterCurve.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "dsp/MultiModeFilter.h"
#include "dsp/SampleSlot.h"
#include "media/OscillatorMedia.h"
#include "plugin/Zarvine.h"
#include "support/TestHost.h"
#include "ui/oscillator/FilterDisplay.h"

namespace zarvine {
namespace {

constexpr int kRate = 48000, kKey = 60;

// Reads the curve between its points, linear in dB over the logarithm of the frequency: 200 Hz
// lies halfway between 100 and 400. The search leaves out the first and the last point so that
// there is a neighbour on both sides; a frequency beyond the ends extends the outer segment. The
// curve needs two points or more, in rising order.
double At(const std::vector<FilterCurvePoint>& curve, double hz) {
  const auto above =
      std::lower_bound(curve.begin() + 1, curve.end() - 1, hz,
                       [](const FilterCurvePoint& point, double x) { return point.hz < x; });
  const FilterCurvePoint& a = above[-1];
  const FilterCurvePoint& b = *above;
  return a.db + (b.db - a.db) * std::log(hz / a.hz) / std::log(b.hz / a.hz);
}

class FilterCurveTest : public testing::Test {
 protected:
  TestHost host{iplug::Deliverable::Vst3, kRate};
  Zarvine& synth = host.Make<Zarvine>();

  // Takes the value in the parameter's own unit and sends it normalised, by the same way as a knob
  // of the editor.
  void Set(int slot, double plain) {
    const int param = ParamIndex::Block(0, slot);
    synth.SendParameterValueFromUI(param, synth.GetParam(param)->Normalize(plain));
  }
  void SetFilter(int type, int style, double cutoff, double resonance) {
    Set(kSlotFilterType, type);
    Set(kSlotFilterStyle, style);
    Set(kSlotCutoff, cutoff);
    Set(kSlotResonance, resonance);
  }
  // A second of a held note, after what rings at its start.
  Sound Play() {
    // Starts from silence, or the note played with the former settings would sound into this one.
    // The first half second is thrown away.
    synth.Panic();
    host.Note(kKey, 127);
    host.Render(kRate / 2);
    return host.Render(kRate);
  }
};

TEST_F(FilterCurveTest, IsWhatTheVoicesDoToQuietSines) {
  // All at once: while it is quiet, the filter treats each by itself.
  const int tones[] = {40,   90,   200,  400,  700,  900,   1000,
                       1100, 1400, 2000, 3500, 6000, 11000, 17000};
  // Three seconds outlast the one and a half that Play renders, and with the base note at the
  // played key the tones keep their frequencies. Fourteen sines of 2e-4 never add up to more than
  // 0.0028.
  std::vector<float> data(3 * kRate);
  for (size_t i = 0; i < data.size(); ++i) {
    for (const int hz : tones)
      data[i] += 2e-4f * float(std::sin(2 * M_PI * hz * double(i) / kRate));
  }
  Set(kSlotWaveform, kWaveSample);
  Set(kSlotSampleBaseNote, kKey);
  synth.SetOscillatorSample(0, {{}, std::make_shared<const SampleBuffer>(data, kRate)});
  SetFilter(kFilterOff, kFilterLadder, 1000, 0);
  const Sound open = Play();
  // Every gain below is divided by a level of this recording, so a silent one would make the
  // comparison meaningless.
  ASSERT_GT(open.LevelAt(1000), 1e-6);
  for (const FilterCurvePoint& point : ComputeFilterCurve(GetFilterSettings(synth, 0))) {
    EXPECT_EQ(point.db, 0);
  }
  // Styles and types are run through as consecutive numbers, so one added between the ends is
  // tested too.
  for (int style = kFilterLadder; style <= kFilterNinetyDegrees; ++style) {
    for (int type = kFilterLowPass; type <= kFilterHighPass; ++type) {
      for (const double resonance : {0.0, 60.0}) {
        SetFilter(type, style, 1000, resonance);
        const auto curve = ComputeFilterCurve(GetFilterSettings(synth, 0));
        const Sound sound = Play();
        for (const int hz : tones) {
          const double gain = 20 * std::log10(sound.LevelAt(hz) / open.LevelAt(hz));
          if (gain < -60) continue;  // drowned by the neighbours
          EXPECT_NEAR(At(curve, hz), gain, 0.5)
              << "style " << style << " type " << type << " resonance " << resonance << " " << hz;
        }
      }
    }
  }
}

TEST_F(FilterCurveTest, ShowsHowSteeplyAPlainSineIsCut) {
  // Key 60 lies nine semitones below 440 Hz, at about 261.6 Hz.
  const double hz = 440 * std::exp2((kKey - 69) / 12.0);
  Set(kSlotWaveform, kWaveSine);
  SetFilter(kFilterOff, kFilterNinetyDegrees, 1000, 0);
  const double open = Play().Rms();
  for (const int type : {kFilterLowPass, kFilterBandPass, kFilterHighPass}) {
    // With the cutoff 2% below and above the note, at about 256.4 and 266.9 Hz, the tone lies
    // close to the cutoff on either side. There is just one tone, so the overall level is enough
    // to get the gain.
    for (const double cutoff : {0.98 * hz, 1.02 * hz}) {
      SetFilter(type, kFilterNinetyDegrees, cutoff, 20);
      const auto curve = ComputeFilterCurve(GetFilterSettings(synth, 0));
      const double gain = 20 * std::log10(Play().Rms() / open);
      if (gain < -60) continue;
      EXPECT_NEAR(At(curve, hz), gain, 0.5) << type << " " << cutoff;
    }
  }
}

}  // namespace
}  // namespace zarvine
