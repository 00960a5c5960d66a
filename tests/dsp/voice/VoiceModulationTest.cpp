// Links from every kind of source to the parameters of a voice.
#include <gtest/gtest.h>

#include <cmath>

#include "support/TestOscillator.h"

using namespace zarvine;

namespace {

void FilterSaw(TestOscillator& osc, double cutoff) {
  osc.params[kSlotWaveform] = kWaveSawUp;
  osc.params[kSlotFilterType] = kFilterLowPass;
  osc.params[kSlotCutoff] = cutoff;
}

}  // namespace

TEST(VoiceModulation, MacroOpensTheFilterByFourOctaves) {
  TestOscillator plain, linked;
  FilterSaw(plain, 8000);
  FilterSaw(linked, 500);
  linked.Link(kSharedMacro, kSlotCutoff, 1);
  linked.modulation.macro[0] = 0.5;
  for (TestOscillator* osc : {&plain, &linked}) {
    osc->Play(45);
    osc->Render(4800);
  }
  for (size_t i = 0; i < 4800; ++i)
    ASSERT_NEAR(plain.sound.channels[0][i], linked.sound.channels[0][i], 1e-9) << i;
}

// Each source at its full value, linked to "Tune" so that it adds one semitone.
TEST(VoiceModulation, EverySourceReachesThePitch) {
  for (int source = 0; source < kSharedModSources; ++source) {
    TestOscillator osc;
    const bool isMacro = source < kMacros, isOsc = source >= kSharedOsc;
    osc.Link(SharedModSource(source), kSlotTune, isOsc ? 1 / 240.0 : isMacro ? 1 / 48.0 : 1 / 24.0);
    Modulation& values = osc.modulation;
    for (auto& macro : values.macro) macro = 1;
    for (auto& level : values.osc) level = 1;
    values.pitchBend = 1;
    osc.pitchBendRange = 0;
    values.modWheel = values.breath = values.flipFlop = 1;
    osc.Play(69).inputs[iplug::kVoicePressure] = {1, 1, 0};
    osc.Render(24000);
    // An oscillator counts by its sound at each frame, and here there is none.
    const double expected = isOsc ? 440 : 440 * std::exp2(1 / 12.0);
    EXPECT_NEAR(osc.sound.Frequency(0, 12000), expected, 0.5) << source;
  }
}

TEST(VoiceModulation, LfosMoveTheOnesAfterThemOnce) {
  TestOscillator osc;
  osc.Link(kOwnLfo, LfoSlot(1, kLfoRate), 0.2);
  osc.Link(OwnModSource(kOwnLfo + 1), kSlotPan, 0.1);
  for (int l = 0; l < 2; ++l) {
    LfoGenerator& lfo = osc.set[0].lfos[l];
    lfo.retrigMode = kLfoRetrig;
    lfo.shape = kLfoSquare;
    lfo.gain = 1;
  }
  osc.Play(60);
  osc.Render(256);
  EXPECT_NEAR(osc.set[0].lfos[1].rateHz, std::pow(1000, 0.2), 0.01);
}

TEST(VoiceModulation, FollowsAnLfoWithinABlock) {
  TestOscillator osc;
  osc.Link(kOwnLfo, kSlotVolume, 0.5);
  LfoGenerator& lfo = osc.set[0].lfos[0];
  for (LfoGenerator* each : {&osc.lfos[0], &lfo}) {
    each->retrigMode = kLfoRetrig;
    each->shape = kLfoSquare;
    each->rate = 100;
    each->gain = 1;
  }
  osc.params[kSlotAttack] = 0.001;
  osc.params[kSlotSustain] = 1;
  osc.Play(117);  // fast enough to show the level within a half cycle of 240 frames
  osc.Render(4800);
  EXPECT_NEAR(osc.sound.Peak(0, 4800 - 220, 4800 - 20) + osc.sound.Peak(0, 4800 - 460, 4800 - 260),
              1, 0.05);
  EXPECT_NEAR(osc.sound.Peak(0, 4800 - 480, 4800), 1, 0.05);
}
