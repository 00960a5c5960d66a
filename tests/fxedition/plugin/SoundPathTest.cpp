#include <gtest/gtest.h>

#include "engine/ParamIndex.h"
#include "engine/fx/PedalBreaks.h"
#include "fxedition/PlayedEffect.h"
#include "fxedition/engine/ZarvineFXDSP.h"

namespace fxedition {
namespace {

enum : int {
  kEqLow = 2215,
  kDriveAmount = 2219,
  kDriveVolume = 2223,
  kDriveMix = 2224,
  kFlangerMix = 2242,
  kChorusMix = 2247,
  kFilterCutoff = 2248,
  kFilterResonance = 2249,
  kFilterType = 2250,
  kFilterStyle = 2251,
  kFilterMix = 2252,
  kDelayFeedback = 2255,
  kDelayMix = 2256,
  kDelaySync = 2257,
  kReverbMix = 2261
};

// But for the equalizer.
void MixAllPedals(PlayedEffect& played) {
  for (int p = zarvine::kPedalEq + 1; p < zarvine::kPedalTypes; ++p) {
    played.Set(zarvine::kPedalTypeParams[p] + zarvine::kPedalMix[p], 50);
  }
}

Sound Click(int at) {
  Sound click{48000, {std::vector<double>(size_t(at) + 1), {}}};
  click.channels[0].back() = 1;
  click.channels[1] = click.channels[0];
  return click;
}

TEST(EffectSoundPath, AFreshOnePassesSoundThrough) {
  for (double rate : {8000, 48000, 192000}) {
    PlayedEffect played(256, rate);
    const Sound tone = Tone(440, 48000);
    played.host.Input(tone);
    const Sound out = played.host.Render(48000);
    double worst = 0;
    for (size_t c = 0; c < 2; ++c) {
      for (size_t i = 0; i < 48000; ++i) {
        worst = std::max(worst, std::abs(out.channels[c][i] - tone.channels[c][i]));
      }
    }
    EXPECT_LT(worst, 1e-12) << rate;
  }
}

TEST(EffectSoundPath, AFilterThatRingsStaysWithinReason) {
  PlayedEffect played;
  played.Set(kFilterMix, 100);
  played.Set(kFilterStyle, 2);
  played.Set(kFilterCutoff, 200);
  played.Set(kFilterResonance, 95);
  played.host.Input(Tone(200, 48000));
  const double peak = played.host.Render(48000).Peak();
  EXPECT_GT(peak, 1);
  EXPECT_LE(peak, 8);
}

TEST(EffectSoundPath, HearsOneChannelOnBothSidesAndNothingThatIsNoNumber) {
  PlayedEffect played;
  played.host.Connect(1, 2);
  Sound tone = Tone(440, 4800);
  tone.channels.resize(1);
  tone.channels[0][100] = NAN;
  tone.channels[0][200] = INFINITY;
  played.host.Input(tone);
  const Sound out = played.host.Render(4800);
  EXPECT_EQ(out.channels[0], out.channels[1]);
  EXPECT_NEAR(out.Peak(1), 0.5, 0.01);
}

// A reverb would ring with such a value for minutes.
TEST(EffectSoundPath, HearsNothingThatIsNoSound) {
  PlayedEffect played;
  played.Set(kReverbMix, 100);
  Sound click = Click(0);
  click.channels[0][0] = click.channels[1][0] = 1e30;
  played.host.Input(click);
  EXPECT_EQ(played.host.Render(48000).Peak(), 0);
}

TEST(EffectSoundPath, OneSampleReturnsWhereverItStandsInABlock) {
  for (int at : {0, 1, 63, 64, 2000, 2047}) {
    PlayedEffect played(2048);
    played.Set(kDelayMix, 100);
    played.host.Input(Click(at));
    const Sound out = played.host.Render(30000);
    EXPECT_EQ(out.FirstSound(0, 1e-6), at + 24000) << at;
    EXPECT_NEAR(out.Peak(), 1, 1e-9) << at;
  }
}

TEST(EffectSoundPath, PedalsThatHaveFadedRestBeforeTheirLongestTailIsOver) {
  PlayedEffect played;
  played.Set(kEqLow, 12);  // its filters never come to 0
  played.host.Input(Tone(440, 4800));
  EXPECT_EQ(played.host.Render(12 * 48000).Peak(0, 11 * 48000), 0);
}

// With every pedal that can ring.
TEST(EffectSoundPath, TailsEndInSilenceAndNothingOfThemReturns) {
  PlayedEffect played(2048);
  played.fx.ArrangePedals({{0}, {1}, {2}, {3}, {4}, {5}, {6}, {7}, {8}, {9}});
  MixAllPedals(played);
  played.host.Input(Tone(440, 4800));
  Sound out = played.host.Render(47 * 48000);
  EXPECT_GT(out.Peak(0, 2 * 48000, 3 * 48000), 1e-3);
  EXPECT_EQ(out.Peak(0, 45.2 * 48000), 0);

  // What sounds next is what a fresh one makes of it.
  played.host.Input(Click(0));
  out = played.host.Render(20000);
  PlayedEffect fresh(2048);
  fresh.fx.ArrangePedals({{0}, {1}, {2}, {3}, {4}, {5}, {6}, {7}, {8}, {9}});
  MixAllPedals(fresh);
  fresh.host.Input(Click(0));
  const Sound other = fresh.host.Render(20000);
  EXPECT_NEAR(out.Rms(), other.Rms(), 0.05 * other.Rms());
}

TEST(EffectSoundPath, EchoesOfAPresetDontReturnInAnother) {
  for (bool byHand : {true, false}) {  // the delay is turned down, or another preset has none
    PlayedEffect played;
    iplug::ByteChunk dry, wet;
    played.fx.SerializeState(dry);
    played.Set(kDelayMix, 50);
    played.host.Render(256);
    played.fx.SerializeState(wet);
    played.host.Input(Tone(440, 30000));
    EXPECT_GT(played.host.Render(48000).Peak(0, 31000), 0.1);
    if (byHand)
      played.Set(kDelayMix, 0);
    else
      played.fx.UnserializeState(dry, 0);
    played.host.Render(12000);
    played.fx.UnserializeState(wet, 0);
    EXPECT_LT(played.host.Render(48000).Peak(), 1e-6) << byHand;
  }
}

TEST(EffectSoundPath, APresetWithEchoesComesInWithoutAGap) {
  PlayedEffect played;
  iplug::ByteChunk wet;
  played.Set(kDelayMix, 50);
  played.host.ApplyDue();
  played.fx.SerializeState(wet);
  played.Set(kDelayMix, 0);
  played.host.Input(Tone(300, 96000));
  played.host.Render(24000);
  played.fx.UnserializeState(wet, 0);
  EXPECT_GT(played.host.Render(160).Peak(), 0.45);  // a cycle
}

TEST(EffectSoundPath, EchoesThatAPresetOpensUnderASoundBeginSoftly) {
  for (double rate : {48000, 96000}) {
    PlayedEffect played(256, rate);
    iplug::ByteChunk wet;
    played.Set(kDelayMix, 100);
    played.host.ApplyDue();
    played.fx.SerializeState(wet);
    played.Set(kDelayMix, 0);
    played.host.Input(Tone(100, 200000));
    played.host.Render(24120);  // up to the top of the wave
    played.fx.UnserializeState(wet, 0);
    EXPECT_LT(played.host.Render(96000).SteepestStep(), 0.02) << rate;
  }
}

TEST(EffectSoundPath, APresetWithAnotherDelayDoesntSqueal) {
  PlayedEffect played;
  iplug::ByteChunk brief;
  played.Set(kDelayMix, 100);
  played.Set(kParamDelayTime1, 100);
  played.host.Render(256);
  played.fx.SerializeState(brief);
  played.Set(kParamDelayTime1, 1000);
  played.host.Input(Tone(100, 96000));
  played.host.Render(72000);
  played.fx.UnserializeState(brief, 0);
  EXPECT_LT(played.host.Render(9600).SteepestStep(), 0.02);
}

// With the new drive and still the old volume it would be ten times as loud as either.
TEST(EffectSoundPath, BetweenTwoPresetsNothingIsLouderThanInBoth) {
  PlayedEffect played;
  iplug::ByteChunk driven;
  played.Set(kDriveMix, 100);
  played.Set(kDriveAmount, 100);
  played.Set(kDriveVolume, 5);
  played.host.Render(256);
  played.fx.SerializeState(driven);
  played.Set(kDriveAmount, 0);
  played.Set(kDriveVolume, 100);
  played.host.Input(Tone(200, 96000, 0.05));
  const double before = played.host.Render(24000).Peak(0, 12000);
  played.fx.UnserializeState(driven, 0);
  const Sound change = played.host.Render(24000);
  EXPECT_LT(change.Peak(), 1.1 * std::max(before, change.Peak(0, 12000)));
}

TEST(EffectSoundPath, AnEchoThatLosesItsPlaceDoesntClickInTheNextPedal) {
  PlayedEffect played;
  played.Set(kDelayMix, 100);
  played.Set(kFlangerMix, 100);
  played.fx.ArrangePedals({{zarvine::kPedalDelay}, {zarvine::kPedalFlanger}});
  played.host.Input(Tone(100, 33000));
  played.host.Render(36040);
  played.fx.ArrangePedals({{zarvine::kPedalFlanger}});
  EXPECT_LT(played.host.Render(4800).SteepestStep(), 0.03);
}

TEST(EffectSoundPath, AnotherOrderOfALongRowLeavesNoEdge) {
  PlayedEffect played;
  zarvine::FxChainStages row;
  for (int pedal = 0; pedal < kPedals; ++pedal) row.push_back({pedal});
  played.fx.ArrangePedals(row);
  played.host.Input(Tone(100, 33000));
  played.host.Render(24000);
  std::reverse(row.begin(), row.end());
  played.fx.ArrangePedals(row);
  EXPECT_LT(played.host.Render(4800).SharpestBend(), 0.01);
}

TEST(EffectSoundPath, TurningKnobsCostsNoSound) {
  PlayedEffect played(64);
  played.host.Input(Tone(1000, 64 * 1100));
  for (int i = 0; i < 1000; ++i) {
    played.Set(kEqLow + i % 3, i % 12);
    EXPECT_GT(played.host.Render(64).Peak(), 0.4) << i;
  }
  EXPECT_EQ(played.host.BlockWork().allocations, 0);
}

TEST(EffectSoundPath, AMacroMovesAPedalsKnob) {
  PlayedEffect played;
  played.fx.links.macroGlobalLinks[0][kDelayMix - kFirstGlobal] = 1;
  played.fx.links.changed = true;
  played.Set(kParamMacro, 0.3);
  played.host.Input(Tone(440, 48000));
  const Sound out = played.host.Render(20000);  // before the first echo
  EXPECT_NEAR(out.Peak(0, 10000), 0.5 * 0.7, 1e-3);
}

TEST(EffectSoundPath, AThrownEchoDoesntReturnWithTheNextOne) {
  for (int mix : {int(kDelayMix), int(kReverbMix)}) {
    PlayedEffect played;
    played.Set(mix, 50);
    played.host.Input(Tone(440, 48000));
    played.host.Render(48000);
    played.Set(mix, 0);
    played.host.Render(96000);
    played.Set(mix, 50);
    EXPECT_LT(played.host.Render(48000).Peak(), 1e-9) << mix;
  }
}

// An LFO whose cycle takes longer than a knob may rest at 0.
TEST(EffectSoundPath, EchoesWaitForTheLfoThatMovesTheirMix) {
  PlayedEffect played;
  zarvine::OwnedLink& lfo = played.fx.links.lfoOwnedGlobalLinks[0][kDelayMix - kFirstGlobal];
  lfo.depth = 1;
  lfo.owner = 0;
  played.fx.links.changed = true;
  played.SetSlot(0, LfoSlot(0, zarvine::kLfoRate), 0.2);
  played.host.Input(Tone(440, 2 * 48000));
  played.host.Render(int(4.9 * 48000));  // it has been at 0 for 2.4 s
  EXPECT_GT(played.host.Render(48000).Peak(), 0.1);
}

TEST(EffectSoundPath, AHighPassTakesTheBassAway) {
  const auto levelOf = [](double hz) {
    PlayedEffect played;
    played.Set(kFilterMix, 100);
    played.Set(kFilterType, 2);
    played.Set(kFilterCutoff, 100);
    played.host.Input(Tone(hz, 48000));
    return played.host.Render(48000).LevelAt(hz, 0, 24000);
  };
  EXPECT_LT(levelOf(50), 0.06 * levelOf(1000));
}

TEST(EffectSoundPath, TheMastersKnobsTurnTheFilterPedal) {
  const auto play = [](double cutoff, double resonance, double masterCutoff, double masterResonance,
                       double macro = 0) {
    PlayedEffect played;
    played.fx.links.macroGlobalLinks[0][kParamMasterCutoff - kFirstGlobal] = 0.5;
    played.fx.links.changed = true;
    played.Set(kParamMacro, macro);
    played.Set(kFilterMix, 100);
    played.Set(kFilterCutoff, cutoff);
    played.Set(kFilterResonance, resonance);
    played.Set(kParamMasterCutoff, masterCutoff);
    played.Set(kParamMasterResonance, masterResonance);
    played.host.Input(Tone(440, 24000));
    return played.host.Render(24000).channels[0];
  };
  const std::vector<double> expected = play(1000, 60, 0, 0), turned = play(500, 20, 0.25, 0.8),
                            moved = play(500, 60, 0, 0, 0.25);
  for (size_t i = 0; i < turned.size(); ++i) ASSERT_NEAR(turned[i], expected[i], 1e-9) << i;
  for (size_t i = 12000; i < moved.size(); ++i) {  // macros take their time
    ASSERT_NEAR(moved[i], expected[i], 1e-6) << i;
  }
  EXPECT_NE(play(500, 20, 0, 0), play(500, 20, -0.01, 0));
}

TEST(EffectSoundPath, AMacroTurnsThroughAMenuWithoutSilence) {
  PlayedEffect played;
  played.Set(kFilterMix, 100);
  played.fx.links.macroGlobalLinks[0][kFilterStyle - kFirstGlobal] = 1;
  played.fx.links.changed = true;
  played.host.Input(Tone(440, 96000));
  played.host.Render(4800);
  for (int i = 1; i < 20; ++i) {
    played.Set(kParamMacro, i / 60.0);  // on the way to the next style
    EXPECT_GT(played.host.Render(1024).Peak(), 0.2) << i;
  }
}

TEST(EffectSoundPath, TheWheelMovesAPedalsKnobWithoutAJump) {
  PlayedEffect played;
  played.fx.links.perfGlobalLinks[kModWheel][kDelayMix - kFirstGlobal] = 1;
  played.fx.links.changed = true;
  played.host.Input(Tone(440, 48000));
  const double before = played.host.Render(4800).SteepestStep();
  played.host.Midi({.status = 0xB0, .data1 = 1, .data2 = 127}, 1000);
  const Sound out = played.host.Render(12000);  // before the first echo
  EXPECT_LT(out.SteepestStep(), 1.2 * before);
  EXPECT_LT(out.Peak(0, 11000), 0.01);
}

TEST(EffectSoundPath, SwitchesOfPedalsDontClick) {
  constexpr struct {
    int param;
    double value;
  } kSwitches[] = {{kFilterType, 1}, {kFilterStyle, 2}, {kDelaySync, 1}};
  for (const auto& change : kSwitches) {
    PlayedEffect played;
    played.Set(kFilterMix, 100);
    played.Set(kFilterCutoff, 300);
    played.Set(kDelayMix, 50);
    played.host.Input(Tone(200, 96000));
    played.host.Render(48000);
    played.Set(change.param, change.value);
    // The tone's own steps are 0.013, and those of a delay that finds its new time 0.034.
    EXPECT_LT(played.host.Render(4800).SteepestStep(), 0.04) << change.param;
  }
}

TEST(EffectSoundPath, ADelayDoesntRepeatTheSwitchOfAFilterBeforeIt) {
  for (const auto& [param, value] : {std::pair{int(kFilterType), 1}, {int(kFilterStyle), 2}}) {
    PlayedEffect played;
    played.Set(kFilterMix, 60);
    played.Set(kDelayMix, 40);
    played.host.Input(Tone(200, 96000));
    played.host.Render(48000);
    played.Set(param, value);
    EXPECT_LT(played.host.Render(40000).SharpestBend(0, 20000), 0.01) << param;
  }
}

TEST(EffectSoundPath, AMacroMovesABlocksKnob) {
  PlayedEffect played;
  BlockLinks& links = played.fx.engines[0]->links;
  links.macroLinks[3][kSlotTune] = 0.25;  // of 48 semitones at full turn
  links.changed = true;
  played.Set(kParamMacro + 3, 1);
  played.host.Note(57, 100);
  EXPECT_NEAR(played.host.Render(24000).Frequency(0, 4800), 440, 0.5);
}

TEST(EffectSoundPath, WavesAreAsBrightAtAnyRate) {
  const auto treble = [](double rate) {
    PlayedEffect played(256, rate);
    played.SetSlot(0, kSlotOscOn, 1);
    played.SetSlot(0, kSlotWaveform, zarvine::kWaveSawUp);
    played.host.Note(57, 100);  // 440 Hz
    return played.host.Render(int(rate)).LevelAt(36 * 440, 0, int(rate / 2));
  };
  EXPECT_NEAR(treble(96000) / treble(48000), 1, 0.1);
}

TEST(EffectSoundPath, AnLfoMovesTheKnobThatItsMacroDrives) {
  for (bool byMacro : {true, false}) {
    PlayedEffect played;
    GlobalLinks& links = played.fx.links;
    zarvine::OwnedLink& lfo = byMacro ? links.lfoOwnedMacroLinks[1][2]
                                      : links.lfoOwnedGlobalLinks[1][kDelayMix - kFirstGlobal];
    lfo.depth = 1;
    lfo.owner = 5;  // a block that is off
    if (byMacro) links.macroGlobalLinks[2][kDelayMix - kFirstGlobal] = 1;
    links.changed = true;
    played.host.Input(Tone(4000, 48000));
    const Sound out = played.host.Render(24000);          // one cycle at 2 Hz
    EXPECT_LT(out.Peak(0, 5900, 6100), 0.01) << byMacro;  // the mix is at 100 %
    EXPECT_GT(out.Peak(0, 17900, 18100), 0.49) << byMacro;
  }
}

TEST(EffectSoundPath, PedalsPlayInTheirOrderAndChangeItWithoutAJump) {
  PlayedEffect played;
  played.Set(kDriveAmount, 50);
  played.Set(kDriveMix, 100);
  played.Set(kFilterMix, 100);
  played.Set(kFilterCutoff, 300);
  played.host.Input(Tone(300, 96000));
  played.host.Render(24000);
  const Sound filteredLast = played.host.Render(4800);
  played.fx.ArrangePedals({{zarvine::kPedalFilter}, {zarvine::kPedalDistortion}});
  const Sound change = played.host.Render(4800);
  const Sound filteredFirst = played.host.Render(4800);
  EXPECT_GT(filteredFirst.LevelAt(900), 3 * filteredLast.LevelAt(900));
  EXPECT_LT(change.SteepestStep(),
            1.1 * std::max(filteredFirst.SteepestStep(), filteredLast.SteepestStep()));
}

// Its line would give back the sound's sudden start.
TEST(EffectSoundPath, AChorusThatJoinsASoundDoesntClick) {
  PlayedEffect played;
  played.Set(kChorusMix, 100);
  played.host.Input(Tone(300, 96000));
  const double before = played.host.Render(24000).SteepestStep();
  played.fx.ArrangePedals({{zarvine::kPedalChorus}});
  EXPECT_LT(played.host.Render(4800).SteepestStep(), 1.2 * before);
}

TEST(EffectSoundPath, SoloAndSwitchesChooseTheBlocks) {
  PlayedEffect played;
  played.SetSlot(1, kSlotOscOn, 1);
  played.SetSlot(1, kSlotTune, 12);
  played.host.Note(69, 127);
  played.host.Render(9600);
  Sound both = played.host.Render(9600);
  EXPECT_GT(both.LevelAt(440), 0.1);
  EXPECT_GT(both.LevelAt(880), 0.1);
  played.SetSlot(1, kSlotSolo, 1);
  played.host.Render(9600);
  both = played.host.Render(9600);
  EXPECT_LT(both.LevelAt(440), 1e-3);
  EXPECT_GT(both.LevelAt(880), 0.1);
  played.SetSlot(1, kSlotOscOn, 0);  // a soloed block that is off silences nobody
  played.host.Render(9600);
  EXPECT_GT(played.host.Render(9600).LevelAt(440), 0.1);
}

TEST(EffectSoundPath, ControlsOfABlockDontClickWhileItPlays) {
  const struct {
    int param;
    double before, after;
  } changes[] = {{kSlotPan, 0, -100}, {kSlotUnison, 1, 16},     {kSlotFilterType, 0, 1},
                 {kSlotFxOn, 0, 1},   {kSlotFilterStyle, 0, 2}, {kParamPolyphony, 8, 1}};
  for (const auto& change : changes) {
    PlayedEffect played;
    played.SetSlot(0, kSlotFilterType, 1);
    played.Set(change.param, change.before);
    for (int key : {45, 57, 60}) played.host.Note(key, 100);
    played.host.Render(24000);
    const double before = played.host.Render(4800).SteepestStep();
    played.Set(change.param, change.after);
    EXPECT_LT(played.host.Render(4800).SteepestStep(), 2 * before) << change.param;
  }
}

// A resonance answers sound that doesn't go on where it was with a whistle.
TEST(EffectSoundPath, ResonancesDontRingWhenAHeldNoteIsSwitched) {
  constexpr struct {
    int slot;
    double from, to;
  } kSwitches[] = {{kSlotFilterType, 1, 2},
                   {kSlotFilterStyle, 0, 2},
                   {kSlotWaveform, 0, 1},
                   {kSlotUnison, 1, 5}};
  for (const auto& turned : kSwitches) {
    for (int style = 0; style < 4; ++style) {
      PlayedEffect played;
      played.SetSlot(0, kSlotRetrigger, 1);
      played.SetSlot(0, kSlotFilterType, 1);
      played.SetSlot(0, kSlotFilterStyle, style);
      played.SetSlot(0, kSlotCutoff, 4000);
      played.SetSlot(0, kSlotResonance, 98);
      played.SetSlot(0, turned.slot, turned.from);
      played.host.Note(43, 127);
      played.host.Render(9600);
      played.SetSlot(0, turned.slot, turned.to);
      EXPECT_LT(played.host.Render(2400).Peak(), 0.6) << turned.slot << ", style " << style;
    }
  }
}

// With all that moves by itself: an arpeggiator, LFOs and a wheel, on notes and on pedals.
std::vector<double> PlayWhatMoves(int wave, double arpRate, bool inOddBlocks) {
  constexpr int kFrames = 24000;
  PlayedEffect played;
  played.SetSlot(0, kSlotWaveform, wave);
  played.SetSlot(0, kSlotArpOn, 1);
  played.SetSlot(0, kSlotArpRate, arpRate);
  for (int step = 0; step < kArpSteps; ++step) played.SetSlot(0, kSlotStepPitch + step, step % 5);
  played.SetSlot(0, kSlotRelease, 0.1);
  played.SetSlot(0, kSlotFilterType, 1);
  played.SetSlot(0, kSlotCutoff, 1000);
  played.Set(kFilterMix, 100);
  BlockLinks& links = played.fx.engines[0]->links;
  links.lfoLinks[0][kSlotCutoff] = 0.3;
  links.lfoLinks[1][kSlotUnison] = 0.2;
  links.arpLinks[kArpNote][kSlotPan] = 0.5;
  links.perfLinks[kModWheel][kSlotTune] = 0.1;
  zarvine::OwnedLink& lfo = played.fx.links.lfoOwnedGlobalLinks[0][kFilterCutoff - kFirstGlobal];
  lfo.depth = 0.5;
  lfo.owner = 0;
  played.host.Note(60, 100, 1013, 1940);  // it ends shortly before a step
  played.host.Note(64, 100, 3100);
  played.host.Midi({.status = 0xB0, .data1 = 1, .data2 = 90}, 5001);
  std::vector<double> sound;
  for (int at = 0, frames; at < kFrames; at += frames) {
    frames = std::min(kFrames - at, inOddBlocks ? 1 + at % 251 : 256);
    const std::vector<double> block = played.host.Render(frames).channels[0];
    sound.insert(sound.end(), block.begin(), block.end());
  }
  return sound;
}

TEST(EffectSoundPath, SoundsTheSameInBlocksOfAnySize) {
  constexpr struct {
    int wave;
    double arpRate;
  } kCases[] = {{zarvine::kWaveNoise, 3}, {zarvine::kWaveSawUp, 50}};  // steps of 3000, 23 frames
  for (const auto& [wave, arpRate] : kCases) {
    const std::vector<double> even = PlayWhatMoves(wave, arpRate, false);
    const std::vector<double> odd = PlayWhatMoves(wave, arpRate, true);
    EXPECT_GT(*std::max_element(even.begin(), even.end()), 0.01);
    for (size_t i = 0; i < even.size(); ++i)
      ASSERT_NEAR(even[i], odd[i], 1e-6) << wave << ", " << i;
  }
}

}  // namespace
}  // namespace fxedition
