// What changes elsewhere and comes to the window by itself.
#include <gtest/gtest.h>

#include <algorithm>
#include <functional>

#include "engine/ZarvineDSP.h"
#include "persistence/History.h"
#include "persistence/PanelState.h"
#include "plugin/HeldKeys.h"
#include "plugin/Metronome.h"
#include "plugin/RecordedMidi.h"
#include "plugin/Transport.h"
#include "plugin/Zarvine.h"
#include "songedit/ArrangementEditor.h"
#include "support/TestEditor.h"
#include "support/TestHost.h"
#include "support/UserFolder.h"
#include "ui/layout/EditorIdle.h"
#include "ui/main/KeySplitOverlay.h"
#include "ui/main/MobilePianoRollOverlay.h"
#include "ui/main/PresetDisplayControl.h"
#include "ui/oscillator/ModulatableKnob.h"
#include "ui/shell/ControlTags.h"
#include "ui/shell/Editor.h"

namespace zarvine {
namespace {

struct EditorIdleTest : testing::Test {
  UserFolder user;
  TestHost host{iplug::Deliverable::Standalone};
  Zarvine& plugin = host.Make<Zarvine>();
};

TEST_F(EditorIdleTest, AHostsAutomationTurnsTheKnob) {
  TestEditor editor(plugin);
  const auto& knobs = plugin.editor->modulatableKnobs;
  const auto knob = std::find_if(knobs.begin(), knobs.end(),
                                 [](const auto* k) { return k->GetParamIdx() == kSlotPan; });
  ASSERT_NE(knob, knobs.end());
  host.Automate(kSlotPan, 0.9);
  host.Render(4800);
  editor.Advance(40);
  EXPECT_NEAR((*knob)->GetValue(), 0.9, 1e-6);
}

TEST_F(EditorIdleTest, TheHostHearsOfWhatFollowsAnEdit) {
  TestEditor editor(plugin);
  editor.Advance(100);
  plugin.arpLink[1] = 0;
  const std::function<void()> edits[] = {
      [&] { plugin.CopyFilter(0, 1); },
      [&] { plugin.SendParameterValueFromUI(kSlotArpOn, 1); },  // the second one follows
      [&] { plugin.editor->arrangement->ToggleSolo(2); },
      [&] { plugin.SetRoutingRowSum(12, true); }};
  for (size_t edit = 0; edit < std::size(edits); ++edit) {
    host.calls.clear();
    edits[edit]();
    host.Render(480);
    editor.Advance(100);
    const TestHost::Call heard{TestHost::Call::ParametersChanged};
    EXPECT_EQ(std::count(host.calls.begin(), host.calls.end(), heard), 1) << edit;
  }
}

TEST_F(EditorIdleTest, OnlyWhatMovesIsDrawnWhileNobodyTouchesTheWindow) {
  TestEditor editor(plugin);
  editor.Advance(300);
  editor.KeyDown(IKeyPress::kEscape);  // today's news
  editor.Advance(300);
  const auto drawn = [&] {
    int64_t calls = 0;
    editor.Graphics().ForAllControlsFunc([&](IControl* c) { calls += editor.DrawCalls(c); });
    return calls;
  };
  const int64_t before = drawn();
  editor.Advance(500);
  EXPECT_EQ(drawn(), before);

  host.Note(60, 100);
  host.Render(4800);
  editor.Advance(100);
  const int64_t keyboard = editor.DrawCalls(editor.Find(kTagKeyboard)), beforeSound = drawn();
  host.Render(4800);
  editor.Advance(100);
  EXPECT_GT(drawn(), beforeSound);  // the level meter
  EXPECT_EQ(editor.DrawCalls(editor.Find(kTagKeyboard)), keyboard);
}

TEST_F(EditorIdleTest, ADragEndsWhenAStateIsLoaded) {
  TestEditor editor(plugin);
  editor.Advance(100);
  const auto& knobs = plugin.editor->modulatableKnobs;
  const auto knob = std::find_if(knobs.begin(), knobs.end(),
                                 [](const auto* k) { return k->GetParamIdx() == kSlotPan; });
  const IRECT dial = (*knob)->LinkArea();
  const TestEditor::Point middle{dial.CentreX(), dial.CentreY()};
  std::vector<uint8_t> state;
  ASSERT_TRUE(plugin.HostSaveState(state));
  editor.Press(middle);
  editor.Drag({middle.x, middle.y - 100});
  EXPECT_GT(plugin.ParamValue(kSlotPan), 0);
  plugin.HostLoadState(state.data(), state.size());
  editor.Advance(40);
  editor.Drag({middle.x, middle.y - 120});
  editor.Release({middle.x, middle.y - 120});
  EXPECT_EQ(plugin.ParamValue(kSlotPan), 0);
  EXPECT_FALSE(plugin.history.CanUndo());
}

// Hosts hide a window, or close it.
TEST(EditorInHostTest, NothingGoesOnInAWindowThatNobodySees) {
  UserFolder user;
  TestHost host;
  Zarvine& plugin = host.Make<Zarvine>();
  TestEditor editor(plugin);
  const auto hide = [&](bool on) {
    editor.Window().isHidden = on;
    editor.Advance(500);
  };
  const auto close = [&](bool on) { on ? editor.Close() : editor.Open(); };
  const std::function<void(bool)> ways[] = {hide, close};
  for (const auto& leave : ways) {
    plugin.editor->ShowMidiSequencer();
    plugin.metronome.preCountEnabled = false;
    plugin.editor->arrangement->ToggleArm(0);
    plugin.StartChordRecording();
    plugin.StartPreviewPlayback(std::vector<float>(480'000, 0.5f), 1, 48000, 0, 1);
    host.Render(4800);
    editor.Advance(100);
    ASSERT_TRUE(plugin.transport.playing && plugin.recordedMidi.recording);
    leave(true);
    host.Render(48000);
    EXPECT_EQ(host.Render(96000).Peak(0), 0);
    EXPECT_FALSE(plugin.transport.playing || plugin.recordedMidi.recording);
    EXPECT_FALSE(plugin.panels.trackRecordArm[0] || plugin.heldKeys.chordRecording);
    EXPECT_EQ(plugin.heldKeys.Oscillators(), 0xff);
    leave(false);
    EXPECT_FALSE(plugin.heldKeys.unseen);
  }
}

TEST(EditorInHostTest, AKeyUnderTheMouseEndsWithTheWindow) {
  enum Case { kCloses, kHides, kBigKeys };  // which plug-ins don't have
  for (const Case way : {kCloses, kHides, kBigKeys}) {
    UserFolder user;
    TestHost host(way == kBigKeys ? iplug::Deliverable::Standalone : iplug::Deliverable::Vst3);
    Zarvine& plugin = host.Make<Zarvine>();
    TestEditor editor(plugin);
    plugin.editor->SetBigKeysMode(way == kBigKeys);
    editor.Advance(100);
    const ForwardingKeyboardControl* keys = plugin.editor->keyboardControl;
    if (way == kBigKeys) keys = plugin.editor->pianoRollOverlay;
    editor.Press({keys->KeysRECT().CentreX(), keys->KeysRECT().B - 10});
    EXPECT_GT(host.Render(4800).Peak(0), 0) << way;
    editor.Window().isHidden = way == kHides;
    way == kHides ? editor.Advance(500) : editor.Close();
    host.Render(48000);
    EXPECT_LT(host.Render(4800).Peak(0), 1e-6) << way;
  }
}

// A menu lets hear what it points at.
TEST(EditorInHostTest, AHiddenMenuLeavesTheSoundAsItWas) {
  UserFolder user;
  TestHost host;
  Zarvine& plugin = host.Make<Zarvine>();
  TestEditor editor(plugin);
  const auto wave = [&] { return plugin.ParamValue(kSlotWaveform); };
  const double before = wave();
  const auto at = editor.CentreOf(plugin.editor->waveformMenus[0]);
  editor.Click(at);
  editor.Advance(500);
  for (int i = 0; i < 200 && wave() == before; ++i) {
    editor.Move({at.x, at.y + float(i)});
    editor.Advance(20);
  }
  ASSERT_NE(wave(), before);
  plugin.editor->idle->SetUnseen(true);
  EXPECT_EQ(wave(), before);
}

TEST_F(EditorIdleTest, ThePresetTellsOfChangesAndOfPedals) {
  TestEditor editor(plugin);
  editor.Advance(300);
  plugin.stateModified = false;
  const auto isRedrawn = [&](const std::function<void()>& change) {
    plugin.OnIdle();
    plugin.editor->presetDisplay->SetClean();
    change();
    plugin.OnIdle();
    return plugin.editor->presetDisplay->IsDirty();
  };
  EXPECT_FALSE(isRedrawn([] {}));
  EXPECT_TRUE(isRedrawn([&] { plugin.ArrangePedals({{1}, {0}}); }));
  EXPECT_TRUE(isRedrawn([&] { plugin.EditParam(ParamIndex::RoutingMatrixParam(1, 0), 1); }));
}

TEST_F(EditorIdleTest, TimesAreWrittenAnewWhenTheyFollowTheTempo) {
  TestEditor editor(plugin);
  const std::pair<int, int> timesAndSwitches[] = {{LfoSlot(1, kLfoRate), LfoSlot(1, kLfoSync)},
                                                  {kSlotArpRate, kSlotArpSync},
                                                  {kParamDelayTime1, kParamDelaySync}};
  for (const auto& [time, sync] : timesAndSwitches) {
    editor.Advance(100);
    const auto& knobs = plugin.editor->modulatableKnobs;
    const auto knob = std::find_if(knobs.begin(), knobs.end(),
                                   [&](const auto* k) { return k->GetParamIdx() == time; });
    ASSERT_NE(knob, knobs.end());
    (*knob)->SetClean();
    plugin.EditParam(sync, plugin.ParamValue(sync) < 0.5);
    EXPECT_TRUE((*knob)->IsDirty()) << time;
  }
}

TEST_F(EditorIdleTest, KeyboardAndWheelsShowNewSplitsAndRanges) {
  TestEditor editor(plugin);
  const std::pair<int, IControl*> shown[] = {
      {kSlotSplitOn, plugin.editor->keySplitOverlay},
      {kParamPitchBendRange, editor.Graphics().GetControlWithTag(kTagBendRangeCaption)}};
  for (const auto& [param, control] : shown) {
    editor.Advance(100);
    control->SetClean();
    plugin.EditParam(param, 1);
    EXPECT_TRUE(control->IsDirty()) << param;
  }
}

TEST_F(EditorIdleTest, WhatALoadedStateHasToSayIsSaidOnceAndOneByOne) {
  TestEditor editor(plugin);
  editor.Advance(300);
  editor.KeyDown(IKeyPress::kEscape);
  MessageBox& box = editor.Graphics().GetMessageBox();
  plugin.requests.newerPresetNotice = kNewerPreset;
  plugin.requests.legacyDetuneNotice = true;
  plugin.OnIdle();
  EXPECT_TRUE(plugin.requests.legacyDetuneNotice);  // waits for the next tick
  plugin.OnIdle();
  plugin.OnIdle();
  EXPECT_TRUE(box.Text().starts_with("This preset is for a newer version")) << box.Text();
  editor.AnswerBox(kResultOK);
  EXPECT_TRUE(box.Text().starts_with("This preset uses bugged detune")) << box.Text();
  editor.AnswerBox(kResultOK);
  EXPECT_FALSE(box.IsOpen());
}

TEST_F(EditorIdleTest, AnOscillatorInFocusKeepsThoseItIsConnectedTo) {
  TestEditor editor(plugin);
  for (const int o : {0, 2, 4, 5}) plugin.EditParam(ParamIndex::Block(o, kSlotOscOn), 1);
  plugin.EditParam(ParamIndex::Block(2, kSlotSendTo), 1 << 4);
  plugin.EditParam(ParamIndex::Block(2, kSlotDfm), 1);
  plugin.arpLink[5] = 4;
  plugin.ApplyArpLinkChange();
  host.Note(60, 100);
  host.Render(4800);
  ASSERT_NE(plugin.engines[0].SoundingPitchClasses(), 0);

  plugin.panels.focusedOscillator = 2;
  plugin.UpdateFocusGroup();
  EXPECT_EQ(plugin.panels.focusMask, 1 << 2 | 1 << 4 | 1 << 5);
  host.Render(48000);
  EXPECT_EQ(plugin.engines[0].SoundingPitchClasses(), 0);
  EXPECT_NE(plugin.engines[2].SoundingPitchClasses(), 0);
}

}  // namespace
}  // namespace zarvine
