#include <gtest/gtest.h>

#include <random>

#include "engine/ZarvineDSP.h"
#include "engine/fx/PedalBoard.h"
#include "media/OscillatorMedia.h"
#include "persistence/History.h"
#include "persistence/PanelState.h"
#include "plugin/GlobalLinks.h"
#include "plugin/HeldKeys.h"
#include "plugin/LiveWaveformRing.h"
#include "plugin/Settings.h"
#include "plugin/Transport.h"
#include "plugin/Zarvine.h"
#include "plugin/arrangement/ProjectSnapshot.h"
#include "support/TestHost.h"
#include "support/UsedInstrument.h"
#include "support/UserFolder.h"

namespace zarvine {
namespace {

class InitPreset : public testing::Test {
 protected:
  TestHost host;
  Zarvine& synth = host.Make<Zarvine>();

  // Random values everywhere, and all that is no parameter.
  void MakePatch() {
    std::mt19937 random(1);
    for (int param = 0; param < kParameters; ++param) {
      synth.SendParameterValueFromUI(param, double(random()) / double(std::mt19937::max()));
    }
    for (ZarvineDSP& engine : synth.engines) {
      for (int lfo = -1; lfo < kLfos; ++lfo) {
        engine.Shape(lfo).points = {{0, 1}, {1, 1}};
        engine.Shape(lfo).RebuildTable();
        engine.Mirror(lfo) = true;
      }
      engine.modulation.depths.own[kOwnLfo][kSlotCutoff] = 0.5;
      engine.modulation.depths.shared[kSharedModWheel][kSlotTune] = 0.5;
      engine.modulation.routesDirty = true;
      engine.sample.Set(std::make_shared<SampleBuffer>(std::vector<float>(100, 0.5f), 44100));
    }
    synth.links.owned.macros[kOwnLfo + 1][2].depth = 0.5;
    synth.links.owned.macros[kOwnLfo + 1][2].owner = 3;
    synth.links.shared.depth[kSharedMacro][kParamReverbMix - kFirstGlobalParam] = 1;
    synth.MarkGlobalLinksChanged();
    synth.arpLink[1] = 0;
    synth.macroNames[3] = "Growl";
    synth.GetParam(kParamMacro + 3)->SetName("Growl");
    synth.media[2].Set({.samplePath = "/a.wav"});
    synth.panels.noteHighlight[4] = true;
    synth.panels.focusedOscillator = 2;
    synth.UpdateFocusGroup();
    synth.pedals.SetBypassed(true);
    synth.waveforms.oscillatorSpeed[1] = 2.0f;
    FxChainChange chain = synth.pedals.PrepareFxChain({{kPedalChorus}, {18, 19}});
    synth.pedals.ExchangeFxChain(chain);
    synth.pedals.SetSum(kPedalEq, false);
    ProjectSnapshot project;
    project.length = 64;
    synth.SubmitProject(project, 0);
    synth.SetTempo(150);
    synth.SetSequencerPlaying(true, 3);
    synth.RestoreChord({0, 4, 7}, true);
    synth.SetOneKeyFlip(true);
    synth.SetScale(3, 2);
    host.Midi(iplug::IMidiMsg::Make(iplug::IMidiMsg::kPitchBend, 0, 0, 127));
    host.Midi(iplug::IMidiMsg::Make(iplug::IMidiMsg::kController, 0, 1, 127));
    host.Note(60, 100);
    host.Render(4800);
  }
};

TEST_F(InitPreset, IsAFreshInstrument) {
  MakePatch();
  EXPECT_TRUE(synth.history.CanUndo());
  host.calls.clear();
  synth.ResetToInitPreset();
  for (int param = 0; param < kParameters; ++param) {
    ASSERT_EQ(synth.ParamValue(param), synth.GetParam(param)->Default()) << param;
  }
  EXPECT_FALSE(synth.history.CanUndo() || synth.history.CanRedo() || synth.stateModified);
  EXPECT_EQ(host.calls, (std::vector<TestHost::Call>{{TestHost::Call::ParametersChanged}}));

  TestHost other;
  Zarvine& fresh = other.Make<Zarvine>();
  EXPECT_EQ(synth.GetParam(kParamMacro + 3)->Name(), fresh.GetParam(kParamMacro + 3)->Name());
  EXPECT_EQ(synth.macroNames, fresh.macroNames);
  EXPECT_EQ(synth.pedals.Stages(), fresh.pedals.Stages());
  EXPECT_TRUE(synth.pedals.Sum(kPedalEq));
  EXPECT_EQ(synth.heldKeys.Chord(), fresh.heldKeys.Chord());
  EXPECT_EQ(synth.heldKeys.scaleIndex, fresh.heldKeys.scaleIndex);
  EXPECT_FALSE(synth.heldKeys.oneKeyFlip || synth.panels.noteHighlight[4]);
  EXPECT_FALSE(synth.pedals.IsBypassed() || synth.HasFocusedOscillator());
  EXPECT_TRUE(synth.project == fresh.project);
  EXPECT_EQ(synth.settings.masterTempo, 120);
  EXPECT_FALSE(synth.transport.playing);
  EXPECT_EQ(synth.transport.position, 0);
  EXPECT_EQ(synth.arpLink[1], -1);
  EXPECT_EQ(synth.media[2].Get()->samplePath, "");
  EXPECT_EQ(synth.engines[2].sample.Get(), nullptr);
  EXPECT_EQ(synth.waveforms.oscillatorSpeed[1], 1);
  EXPECT_EQ(synth.engines[1].drawnWave.Lookup(0.25), 1);

  // Nothing is left that could be heard, and everything that can play does.
  EXPECT_EQ(host.Render(24000).Peak(), 0);
  for (TestHost* who : {&host, &other}) who->Note(69, 100);
  const Sound again = host.Render(24000), first = other.Render(24000);
  EXPECT_GT(first.Peak(), 0.1);
  EXPECT_NEAR(again.Frequency(0, 4800), first.Frequency(0, 4800), 1e-4);
  for (int c = 0; c < 20; ++c) {
    EXPECT_NEAR(again.Rms(c, 4800), first.Rms(c, 4800), 1e-6 * first.Rms(c, 4800)) << c;
  }
}

TEST_F(InitPreset, SingleOscillatorsCanGoBackToTheirDefaults) {
  MakePatch();
  const int changed = ParamIndex::Block(4, kSlotVolume);
  const double kept = synth.ParamValue(changed);
  synth.RecordCompoundEdit([&] { synth.ResetOscillatorsToDefaults(1 << 0 | 1 << 5); });
  for (int slot = 0; slot < kBlockSlots; ++slot) {
    const int param = ParamIndex::Block(5, slot);
    EXPECT_EQ(synth.ParamValue(param), synth.GetParam(param)->Default()) << slot;
  }
  const int send = ParamIndex::RoutingMatrixParam(87, 5);
  EXPECT_EQ(synth.ParamValue(send), synth.GetParam(send)->Default());
  EXPECT_EQ(synth.pedals.Send(87, 5), synth.GetParam(send)->Default());
  EXPECT_EQ(synth.ParamValue(changed), kept);
  EXPECT_TRUE(synth.history.Undo());
  EXPECT_NE(synth.ParamValue(send), synth.GetParam(send)->Default());
}

TEST_F(InitPreset, IsSavedLikeAFreshInstrument) {
  const ScratchFolder folder;
  UseEverything(synth, folder.Path());
  synth.ResetToInitPreset();
  TestHost other;
  std::vector<uint8_t> initial, fresh;
  ASSERT_TRUE(synth.HostSaveState(initial) && other.Make<Zarvine>().HostSaveState(fresh));
  const auto difference = std::mismatch(initial.begin(), initial.end(), fresh.begin(), fresh.end());
  EXPECT_TRUE(initial == fresh) << "at " << difference.first - initial.begin();
}

}  // namespace
}  // namespace zarvine
