// The controls of an oscillator's block, worked by hand in the real window.
#include <gtest/gtest.h>

#include <optional>
#include <set>

#include "engine/ZarvineDSP.h"
#include "persistence/History.h"
#include "persistence/PanelState.h"
#include "plugin/ModLinks.h"
#include "plugin/Zarvine.h"
#include "plugin/arrangement/ProjectSnapshot.h"
#include "support/TestEditor.h"
#include "support/TestHost.h"
#include "ui/kit/HintTarget.h"
#include "ui/kit/IPopupMenuControl.h"
#include "ui/main/MultiTargetMenuControl.h"
#include "ui/oscillator/ArpGridControl.h"
#include "ui/oscillator/BlendModeButton.h"
#include "ui/oscillator/CenteredSnapButton.h"
#include "ui/oscillator/ForwardingCaptionControl.h"
#include "ui/oscillator/ForwardingToggleControl.h"
#include "ui/oscillator/LFONoiseSeedButton.h"
#include "ui/oscillator/LoopFadeFader.h"
#include "ui/oscillator/ModulatableKnob.h"
#include "ui/oscillator/ModulatorGainFader.h"
#include "ui/oscillator/TriangularAGButton.h"
#include "ui/oscillator/VCFStyleButton.h"
#include "ui/oscillator/WaveformMarkerControl.h"
#include "ui/oscillator/WaveformMenu.h"
#include "ui/shell/ControlTags.h"
#include "ui/shell/Editor.h"
#include "ui/shell/HintTexts.h"

namespace zarvine {
namespace {

using Point = TestEditor::Point;
using Mod = TestEditor::Mod;
// The first makes a gesture apply to all oscillators. The second slows a drag: a knob needs 1200
// for half its range instead of 240.
constexpr Mod kAlt{.L = true, .A = true}, kFine{.L = true, .S = true};
constexpr int kPause = 500;  // ms; sooner, a press may be a second click

// A window in which all eight blocks are in view.
class BlockControlsTest : public testing::Test {
 protected:
  BlockControlsTest() {
    window.Graphics().Resize(4400, 2100, 0.25f);
    window.Advance(kPause);
  }

  // Gives the first control of this type that carries the parameter, or null. The type is needed
  // because a knob and its caption share one parameter.
  template <typename Control>
  Control* Find(int param) {
    for (const PanelChild& child : synth.editor->panelChildren) {
      auto* control = dynamic_cast<Control*>(child.control);
      if (control && control->GetParamIdx() == param) return control;
    }
    return nullptr;
  }
  // The parameter must have a knob, as the result of the search is used unchecked.
  Point KnobAt(int param) {
    const IRECT& r = Find<ModulatableKnob>(param)->mWidgetRECT;
    return {r.CentreX(), r.CentreY() + r.Height() / 3};  // some have a switch in the middle
  }
  // A positive distance goes up, a negative one down. The release is reported at the starting
  // point, so the value has to come from the drag alone and must not follow the release.
  void DragBy(Point from, float up, Mod mod = {.L = true}) {
    window.Advance(kPause);
    window.Press(from, mod);
    window.Drag({from.x, from.y - up}, mod);
    window.Release(from, mod);
  }
  // Normalized values in parameter order, so an index into the list is a parameter's number.
  // Comparing two such lists also shows changes to parameters a gesture should not touch.
  std::vector<double> Values() {
    std::vector<double> values;
    for (const iplug::IParam& param : synth.Params()) values.push_back(param.Normalized());
    return values;
  }
  double Value(int param) { return synth.GetParam(param)->Normalized(); }

  TestHost host;
  Zarvine& synth = host.Make<Zarvine>();
  TestEditor window{synth};
  const int cutoff = ParamIndex::Block(2, kSlotCutoff);
};

TEST_F(BlockControlsTest, AKnobSweepsItsRangeAndGoesBackToItsDefault) {
  const Point knob = KnobAt(cutoff);
  // The cutoff starts at the top of its range, so 480 down crosses all of it and ends at the
  // lowest value, 1.
  DragBy(knob, -480);
  EXPECT_EQ(synth.ParamValue(cutoff), 1);
  DragBy(knob, 1200, kFine);
  EXPECT_NEAR(Value(cutoff), 0.5, 0.01);
  window.Click(knob);  // soon after a drag: no second click
  EXPECT_NEAR(Value(cutoff), 0.5, 0.01);
  window.Advance(200);
  // This click comes 200 ms after the one before, close enough to make a double click, which
  // restores the default.
  window.Click(knob);
  EXPECT_EQ(synth.ParamValue(cutoff), 20000);

  // The first step back undoes the reset, the second the slow drag. The single click in between
  // has left no step of its own.
  EXPECT_TRUE(synth.history.Undo());
  EXPECT_NEAR(Value(cutoff), 0.5, 0.01);
  EXPECT_TRUE(synth.history.Undo());
  EXPECT_EQ(synth.ParamValue(cutoff), 1);
}

TEST_F(BlockControlsTest, WithAltAllOscillatorsTurn) {
  const int random = ParamIndex::PerOscArpRandom(2, 3);
  // At 480 for the full range, 240 down from the top leaves 0.5, and 120 up from zero gives 0.25.
  DragBy(KnobAt(cutoff), -240, kAlt);
  DragBy(KnobAt(random), 120, kAlt);
  for (int o = 0; o < kOscillators; ++o) {
    EXPECT_NEAR(Value(ParamIndex::Block(o, kSlotCutoff)), 0.5, 0.01) << o;
    EXPECT_NEAR(Value(ParamIndex::PerOscArpRandom(o, 3)), 0.25, 0.01) << o;
    // The neighbouring amount must stay at zero: the drag reaches the same control in each
    // oscillator, not the others beside it.
    EXPECT_EQ(Value(ParamIndex::PerOscArpRandom(o, 2)), 0) << o;
  }
  // Each drag is one step although it changed all oscillators, so two steps empty the history.
  EXPECT_TRUE(synth.history.Undo());
  EXPECT_TRUE(synth.history.Undo());
  EXPECT_EQ(Value(ParamIndex::Block(7, kSlotCutoff)), 1);
  EXPECT_FALSE(synth.history.CanUndo());
}

TEST_F(BlockControlsTest, AValueIsTypedOrChosen) {
  const auto at = [this](int param) {
    return window.CentreOf(Find<ForwardingCaptionControl>(param));
  };
  window.Click(at(cutoff));
  window.Type("440");
  window.KeyDown(IKeyPress::kEnter);
  // The typed number is taken in the parameter's own unit, not as a normalized value.
  EXPECT_NEAR(synth.ParamValue(cutoff), 440, 1e-6);
  EXPECT_EQ(window.TextsAt(at(cutoff)), std::vector<std::string>{"440 Hz"});

  const int type = ParamIndex::Block(2, kSlotFilterType);
  window.Click(at(type));
  // A caption whose parameter is a choice opens a menu, where the cutoff's opened a text entry.
  EXPECT_EQ(window.Graphics().PopupOwner(), Find<ForwardingCaptionControl>(type));
}

// Every knob and switch of two blocks, on every page.
TEST_F(BlockControlsTest, EachKnobAndSwitchMovesItsOwnParameter) {
  std::set<int> slots;
  const auto tryAll = [&](int oscillator) {
    // Applies the LFO tab and page chosen in the loop at the end of this test; controls that stay
    // hidden are passed over below.
    synth.editor->UpdateOscillatorSectionVisibility(oscillator);
    window.Advance(40);
    for (const PanelChild& child : synth.editor->panelChildren) {
      IControl* control = child.control;
      const int param = control->GetParamIdx();
      if (child.Oscillator() != oscillator || control->IsHidden() || param < 0) continue;
      const auto* knob = dynamic_cast<ModulatableKnob*>(control);
      const bool isSwitch = dynamic_cast<ForwardingToggleControl*>(control) ||
                            dynamic_cast<CenteredSnapButton*>(control) ||
                            dynamic_cast<TriangularAGButton*>(control);
      if (!knob && !isSwitch) continue;
      SCOPED_TRACE(synth.GetParam(param)->Name() + " " + std::to_string(param));
      // Block parameters are counted as if they belonged to oscillator 0, so the same slot in
      // oscillators 0 and 5 counts once. Global parameters keep their number.
      slots.insert(param >= kFirstGlobalParam ? param : param - oscillator * kBlockSlots);

      const std::vector<double> before = Values();
      Point at = knob ? KnobAt(param) : window.CentreOf(control);
      if (dynamic_cast<TriangularAGButton*>(control)) {
        // This button is pressed near its lower right corner instead of its centre.
        at = {control->mRECT.R - 36, control->mRECT.B - 18};
      }
      // The drag goes away from the nearer end, so that a knob already at its limit still moves.
      // With 480 for the full range, 200 is about 0.42: from 0 it reaches 0.42, from 1 it falls to
      // 0.58.
      DragBy(at, knob && before[size_t(param)] < 0.5 ? 200 : -200);
      const std::vector<double> after = Values();
      std::vector<int> moved;
      for (size_t i = 0; i < after.size(); ++i) {
        if (after[i] != before[i]) moved.push_back(int(i));
      }
      // Exactly one entry may differ. An empty list means a dead control, a longer one that it
      // moves something else as well.
      EXPECT_EQ(moved, std::vector{param});
      window.Advance(20);
      // Not every knob or switch has a caption; where there is one, it must show the new value as
      // the parameter itself would write it.
      if (const auto* caption = Find<ForwardingCaptionControl>(param)) {
        const auto texts = window.TextsAt(window.CentreOf(caption));
        const iplug::IParam& known = *synth.GetParam(param);
        EXPECT_EQ(texts, std::vector{known.DisplayWithLabel(known.Value())});
      }
      EXPECT_TRUE(synth.history.Undo());
      EXPECT_EQ(Values(), before);

      // The same value now comes from the host: after some audio and a little window time the
      // control must have followed it.
      host.Automate(param, after[size_t(param)]);
      host.Render(512);
      window.Advance(40);
      EXPECT_NEAR(control->GetValue(), after[size_t(param)], 1e-6);
      // Puts the old value back, so that the next control starts from the same state.
      synth.SendParameterValueFromUI(param, before[size_t(param)]);
    }
  };
  // The second oscillator shows whether a control adds its block's offset; with oscillator 0 alone
  // a missing offset would go unnoticed.
  for (const int oscillator : {0, 5}) {
    const size_t o = size_t(oscillator);
    for (int lfo = 0; lfo < kLfos; ++lfo) {
      synth.panels.selectedLfoTab[o] = lfo;
      // The LFO loop also turns the pages: the second round shows the effects page, the third the
      // vocoder page, the others neither.
      synth.panels.oscillatorFxPage[o] = lfo == 1;
      synth.panels.oscillatorVocoderPage[o] = lfo == 2;
      tryAll(oscillator);
    }
  }
  // Controls that are hidden or not found are skipped without a failure, so this lower limit keeps
  // the test from passing on too few.
  EXPECT_GE(slots.size(), 110u);
}

// What is neither knob nor switch: markers, faders, buttons, menus, the steps of the arpeggiator.
TEST_F(BlockControlsTest, EachOtherControlMovesItsOwnParameterToo) {
  std::set<int> slots;
  const auto put = [this](int param, double plain) {
    synth.SendParameterValueFromUI(param, synth.GetParam(param)->Normalize(plain));
  };
  // A place where the control gets the press, and means this parameter.
  const auto find = [this](const IControl& control, int param) -> std::optional<Point> {
    // One grid serves many step parameters, so the topmost control is not enough there: the hint
    // at a point tells which parameter it stands for.
    const auto* grid = dynamic_cast<const ArpGridControl*>(&control);
    const IRECT& r = control.mRECT;
    for (float y = r.T + 2; y < r.B; y += 3) {
      for (float x = r.L + 2; x < r.R; x += 3) {
        if (grid && grid->HintIdAt(x, y) != param) continue;
        if (window.Graphics().TopControlAt(x, y) == &control) return Point{x, y};
      }
    }
    return std::nullopt;
  };
  const auto use = [&](IControl* control, int param) {
    const std::optional<Point> at = find(*control, param);
    // A parameter without a reachable place is left out here; the count at the end of the test
    // guards against too many of these.
    if (!at) return;
    SCOPED_TRACE(synth.GetParam(param)->Name() + " " + std::to_string(param));
    const std::vector<double> before = Values();
    const bool isMenu = dynamic_cast<WaveformMenu*>(control) ||
                        dynamic_cast<BlendModeButton*>(control) ||
                        dynamic_cast<MultiTargetMenuControl*>(control);
    window.Advance(kPause);
    if (isMenu) {
      window.Click(*at);
      // The cast to a reference throws if the popup presenter is of another type, so the test
      // fails here and not on a null pointer later.
      auto& menus = dynamic_cast<IPopupMenuControl&>(*window.Graphics().GetPopupPresenter());
      window.Advance(kPause);
      EXPECT_TRUE(menus.Choose({2}));
    } else {
      const bool high = before[size_t(param)] > 0.5;
      // Markers move sideways, away from the nearer end: one at 0.7 goes left by 50, one at 0.3
      // goes right.
      const float right = dynamic_cast<WaveformMarkerControl*>(control) ? (high ? -50 : 50) : 0;
      window.Press(*at);
      // Markers, the fade and the step grid need a drag. Everything else here answers to the press
      // and release alone.
      if (right != 0 || dynamic_cast<LoopFadeFader*>(control) ||
          dynamic_cast<ArpGridControl*>(control)) {
        window.Drag({at->x + right, at->y + (right != 0 ? 0 : high ? 50.0f : -50.0f)});
      }
      window.Release(*at);
    }
    const std::vector<double> after = Values();
    std::vector<int> moved;
    for (size_t i = 0; i < after.size(); ++i) {
      if (after[i] != before[i]) moved.push_back(int(i));
    }
    // Such a press changes nothing, so the checks below, which expect one moved parameter and one
    // step to undo, do not apply.
    if (moved.empty() && dynamic_cast<VCFStyleButton*>(control)) return;  // the one that is lit
    EXPECT_EQ(moved, std::vector{param});
    EXPECT_TRUE(synth.history.Undo());
    EXPECT_EQ(Values(), before);
    slots.insert(param % kBlockSlots);
  };
  // A looped sample with its ends at 0.3 and 0.7 gives both markers room to move by 50 in the
  // direction chosen above.
  for (const int o : {0, 5}) {
    put(ParamIndex::Block(o, kSlotWaveform), kWaveSample);
    put(ParamIndex::Block(o, kSlotSampleLoop), 1);
    put(ParamIndex::Block(o, kSlotLoopStart), 0.3);
    put(ParamIndex::Block(o, kSlotLoopEnd), 0.7);
    window.Advance(40);
    for (size_t i = 0; i < synth.editor->panelChildren.size(); ++i) {
      const PanelChild& child = synth.editor->panelChildren[i];
      IControl* control = child.control;
      if (child.Oscillator() != o || control->IsHidden()) continue;
      if (dynamic_cast<ArpGridControl*>(control)) {
        // The grid is tried with each slot of this range; those it does not show at the moment are
        // dropped by the search for a place.
        for (int slot = kSlotStepGate; slot < kSlotFxOn; ++slot) {
          use(control, ParamIndex::Block(o, slot));
        }
      } else if (control->GetParamIdx() >= 0 && !dynamic_cast<ModulatableKnob*>(control) &&
                 !dynamic_cast<ForwardingCaptionControl*>(control) &&
                 !dynamic_cast<LFONoiseSeedButton*>(control)) {
        // Knobs, captions and the noise seed button are left to other tests, but switches come
        // through here a second time, now with a plain press.
        use(control, control->GetParamIdx());
      }
    }
  }
  EXPECT_GE(slots.size(), 90u);
}

TEST_F(BlockControlsTest, ValuesOfTheirOwnForEachNoteAreExplainedAndTakenBack) {
  const IControl* button = window.Find(kTagLfoNoiseSeed);
  const Point at = TestEditor::CentreOf(button);
  EXPECT_EQ(HintOf(window.Graphics(), *button, at.x, at.y, GetHint), GetHint(-1, kTagLfoNoiseSeed));
  // A reference to the engine's own flag, so the click and the step back must both arrive there
  // and not just in the window.
  const auto& random = synth.engines[0].lfos[0].perNoteRandom;
  window.Click(at);
  EXPECT_TRUE(random);
  EXPECT_TRUE(synth.history.Undo());
  EXPECT_FALSE(random);
}

TEST_F(BlockControlsTest, APickedSourceIsLinkedByAClickAndRemovedByAnother) {
  LinkModeState& mode = synth.editor->linkMode;
  // The cutoff belongs to oscillator 2. The first source is of the same oscillator, the other of
  // oscillator 0.
  const int lfo = OwnSourceId(2, kOwnLfo + 1), foreign = OwnSourceId(0, kOwnLfo);
  const Point knob = KnobAt(cutoff);
  const auto click = [&](int source) {
    window.Advance(100);
    // The source is set anew before each click, so no click depends on what the one before left
    // picked.
    mode.source = source;
    window.Click(knob);
  };
  click(lfo);
  EXPECT_EQ(GetLinkDepth(synth, lfo, cutoff), 1);
  click(foreign);
  // An oscillator's own source cannot be linked to another's knob: the foreign click adds no link
  // and leaves the existing one alone.
  EXPECT_EQ(GetLinks(synth, cutoff).size(), 1u);
  click(lfo);
  EXPECT_TRUE(GetLinks(synth, cutoff).empty());
  EXPECT_EQ(synth.ParamValue(cutoff), 20000);  // not taken for a double click, nor for a drag
}

TEST_F(BlockControlsTest, ARingFollowsItsSource) {
  ModulatableKnob* knob = Find<ModulatableKnob>(ParamIndex::Block(0, kSlotPan));
  ToggleLink(synth, OwnSourceId(0, kOwnLfo), knob->GetParamIdx());
  host.Note(60, 100);
  host.Render(4800);
  window.Advance(40);
  EXPECT_NEAR(GetSourceValue(synth, OwnSourceId(0, kOwnLfo)), 0.95, 0.01);
  const int64_t drawn = window.DrawCalls(knob);
  // More audio moves the LFO on, and with it the ring.
  host.Render(4800);
  window.Advance(40);
  const int64_t redrawn = window.DrawCalls(knob);
  EXPECT_GT(redrawn, drawn);
  window.Advance(40);
  // No audio was rendered in between, so the source stands still and the knob must not be drawn
  // again.
  EXPECT_EQ(window.DrawCalls(knob), redrawn);
}

TEST_F(BlockControlsTest, AModulationsGainIsSetOnACardBelowItsSwitch) {
  const int dfm = ParamIndex::Block(2, kSlotDfm), gain = ParamIndex::Block(2, kSlotDfmGain);
  auto* card = Find<ModulatorGainFader>(gain);
  const Point anchor = window.CentreOf(Find<ForwardingToggleControl>(dfm));
  synth.SendParameterValueFromUI(dfm, 1);
  synth.SendParameterValueFromUI(gain, 0.5);
  EXPECT_FALSE(card->IsOpen());
  window.Move(anchor);
  // The card opens only after the pointer has rested on the switch for a while; by now it must be
  // fully visible.
  window.Advance(600);
  EXPECT_EQ(card->Alpha(), 1);
  const IRECT r = card->Card();
  const auto thumb = [&] {
    // The thumb travels from 22 above the card's bottom to 20 below its top. The place is worked
    // out from the current gain, so the second drag starts where the first left the thumb.
    return Point{r.CentreX(), r.B - 22 - float(Value(gain)) * (r.Height() - 42)};
  };
  window.Move(thumb());
  window.Advance(600);
  // The pointer has left the switch for the card, which must keep it open.
  EXPECT_EQ(card->Alpha(), 1);
  DragBy(thumb(), 100);
  EXPECT_NEAR(Value(gain), 0.72, 1e-6);
  DragBy(thumb(), -100, kFine);
  EXPECT_NEAR(Value(gain), 0.66, 1e-6);
  window.Advance(kPause);
  // A click at the foot of the card turns the modulation off and hides the card at once.
  window.Click({r.CentreX(), r.B - 10});
  EXPECT_EQ(Value(dfm), 0);
  EXPECT_EQ(card->Alpha(), 0);
  window.Move(anchor);
  // After the pointer has left and come back the card opens again, even though the modulation is
  // now off.
  window.Move({5, 5});
  window.Advance(100);
  window.Move(anchor);
  window.Advance(100);
  EXPECT_TRUE(card->IsOpen());
}

TEST_F(BlockControlsTest, ADismissedMenuTakesNothingOverFromALane) {
  const int spectral = ParamIndex::PerOscSpectralBlend(2);
  // Taken before any lane plays, so it holds the user's own values, to which all must return after
  // each round.
  const std::vector<double> before = Values();
  ProjectSnapshot project;
  for (int slot : {kSlotBlend, kSlotWaveform, kSlotSendTo}) {
    project.tracks[2].lanes.push_back({ParamIndex::Block(2, slot), "", {{0, 0.3f}}, false});
  }
  project.tracks[2].lanes.push_back({spectral, "", {{0, 0.5f}}, false});
  synth.SubmitProject(project, 0);
  for (int slot : {kSlotBlend, kSlotWaveform, kSlotSendTo}) {
    synth.SetSequencerPlaying(true, 0);
    window.Advance(kPause);
    host.Render(4800);
    const int param = ParamIndex::Block(2, slot);
    // Shows that the lane really is in charge of the parameter while the menu is open.
    EXPECT_NE(Value(param), before[size_t(param)]);
    for (const PanelChild& child : synth.editor->panelChildren) {
      IControl* const control = child.control;
      const bool isMenu = dynamic_cast<WaveformMenu*>(control) ||
                          dynamic_cast<BlendModeButton*>(control) ||
                          dynamic_cast<MultiTargetMenuControl*>(control);
      if (isMenu && control->GetParamIdx() == param) window.Click(window.CentreOf(control));
    }
    // Without an open menu, Escape would have nothing to dismiss and the round would prove
    // nothing.
    ASSERT_TRUE(window.Graphics().PopupOwner()) << slot;
    window.KeyDown(IKeyPress::kEscape);
    synth.SetSequencerPlaying(false, 0);
    // Had the dismissed menu written back the value it found, the lane's 0.3 would remain as the
    // user's own after the stop.
    EXPECT_EQ(Values(), before) << slot;
  }
}

TEST_F(BlockControlsTest, ABlendIsHeardWhileThePointerRestsOnIt) {
  auto* button = Find<BlendModeButton>(ParamIndex::Block(2, kSlotBlend));
  synth.SendParameterValueFromUI(ParamIndex::Block(4, kSlotBlend), 1);  // its own, to come back
  // An octave of the played note is sent to the oscillator.
  const auto set = [this](int oscillator, int slot, double plain) {
    const int param = ParamIndex::Block(oscillator, slot);
    synth.SendParameterValueFromUI(param, synth.GetParam(param)->Normalize(plain));
  };
  set(0, kSlotOscOn, 0);
  set(2, kSlotOscOn, 1);
  set(4, kSlotOscOn, 1);
  set(4, kSlotOctave, 1);
  set(4, kSlotSendTo, 1 << 2);
  // Note 57 is 220 Hz, so the octave sent by oscillator 4 would be heard at 440.
  host.Note(57, 100);
  host.Render(24000);
  const auto level = [this] {
    // The first stretch is thrown away, so that a change of blend has settled before the level is
    // measured.
    host.Render(4800);
    return host.Render(9600).LevelAt(440);
  };
  EXPECT_LT(level(), 1e-6);
  // Drops the steps of the preparation, so that any step found at the end must come from the
  // preview.
  synth.history.Reset();
  const std::vector<double> before = Values();
  window.Click(window.CentreOf(button), kAlt);
  IGraphics& graphics = window.Graphics();
  ASSERT_EQ(graphics.PopupOwner(), button);

  IPopupMenu menu;
  menu.AddItem("Darken", 2);
  menu.AddItem("Add", 1003);
  const auto hover = [&](int item) {
    menu.SetChosenIndex(item);
    graphics.PreviewPopupItem(menu);
  };
  hover(1);
  // The item's number 1003 selects spectral blend 3 and sets the ordinary blend to 23 along with
  // it.
  EXPECT_EQ(synth.ParamValue(ParamIndex::PerOscSpectralBlend(4)), 3);
  EXPECT_EQ(synth.ParamValue(ParamIndex::Block(4, kSlotBlend)), 23);
  hover(0);
  for (int o = 0; o < kOscillators; ++o) {
    EXPECT_EQ(synth.ParamValue(ParamIndex::Block(o, kSlotBlend)), 2) << o;
    // Moving on to an ordinary blend has to clear the spectral one left by the item before.
    EXPECT_EQ(synth.ParamValue(ParamIndex::PerOscSpectralBlend(o)), 0) << o;
  }
  EXPECT_GT(level(), 0.1);
  // Null stands for a menu closed without a choice: each oscillator gets back its own blend,
  // including the 1 set for oscillator 4.
  graphics.SetControlValueAfterPopupMenu(nullptr);
  EXPECT_EQ(Values(), before);
  EXPECT_LT(level(), 1e-6);
  EXPECT_FALSE(synth.history.CanUndo());
}

}  // namespace
}  // namespace zarvine
