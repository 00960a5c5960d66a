// Steps, LFOs and their handles, worked by hand in the real window.
#include <gtest/gtest.h>

#include "persistence/CopyOrPaste.h"
#include "persistence/History.h"
#include "persistence/PanelState.h"
#include "plugin/ModLinks.h"
#include "plugin/Zarvine.h"
#include "support/TestEditor.h"
#include "support/TestHost.h"
#include "ui/oscillator/ArpGridControl.h"
#include "ui/oscillator/LFOTabSelector.h"
#include "ui/oscillator/ModulatableKnob.h"
#include "ui/shell/ControlTags.h"
#include "ui/shell/Editor.h"

namespace zarvine {
namespace {

using Point = TestEditor::Point;
using Mod = TestEditor::Mod;

class BlockModulationTest : public testing::Test {
 protected:
  BlockModulationTest() {
    window.Graphics().Resize(4400, 2100, 0.25f);  // all eight blocks are in view
    window.Advance(500);
  }

  double Value(int o, int slot) const { return synth.ParamValue(ParamIndex::Block(o, slot)); }
  // The middle of a step's cell; row -1 is the joint behind it.
  Point StepAt(int o, int row, int step) const {
    // Sixteen cells follow a margin of 16. In a grid 336 wide a cell is 20, so the middle of step
    // 6 is at 146 and its joint at 156, on the border to step 7. Rows are 33 apart, the first
    // centred 37 below the top.
    const IRECT& r = synth.editor->arpGrids[size_t(o)]->mRECT;
    const float width = (r.Width() - 16) / 16;
    if (row < 0) return {r.L + 16 + width * float(step + 1), r.T + 10};
    return {r.L + 16 + width * (float(step) + 0.5f), r.T + 37 + 33 * float(row)};
  }
  // The wait keeps the press from counting as a second click. Unlike a knob's turn, the release
  // happens at the far end, where a dragged handle is dropped.
  void Drag(Point from, Point to, Mod mod = {.L = true}) {
    window.Advance(500);
    window.Press(from, mod);
    window.Drag(to, mod);
    window.Release(to, mod);
  }
  Point HandleOf(int o, int lfo) {
    // The cast is unchecked, so the tags from kTagLfoTabs on must belong to tab selectors, one for
    // each oscillator in order.
    const IRECT r = static_cast<LFOTabSelector*>(window.Find(kTagLfoTabs + o))->GetHandle(lfo);
    return {r.CentreX(), r.CentreY()};
  }
  Point KnobAt(int param) const {
    for (const ModulatableKnob* knob : synth.editor->modulatableKnobs) {
      if (knob->GetParamIdx() != param) continue;
      return {knob->mWidgetRECT.CentreX(), knob->mWidgetRECT.CentreY()};
    }
    // A parameter without a knob gives a default point, so callers must name one that has a knob.
    return {};
  }

  TestHost host;
  Zarvine& synth = host.Make<Zarvine>();
  TestEditor window{synth};
};

TEST_F(BlockModulationTest, StepsAreDraggedJoinedAndRestored) {
  const Point note = StepAt(1, 1, 6);
  // Five units make a semitone: 60 up gives 12, and 25 down later takes 12 to 7.
  Drag(note, {note.x, note.y - 60});
  EXPECT_EQ(Value(1, kSlotStepPitch + 6), 12);
  EXPECT_EQ(Value(1, kSlotStepPitch + 7), 0);
  window.Advance(500);
  window.Click(StepAt(1, -1, 6));
  EXPECT_EQ(Value(1, kSlotStepJoint + 6), 1);
  // Joining hands the pitch of step 6 on to step 7, which was still at 0.
  EXPECT_EQ(Value(1, kSlotStepPitch + 7), 12);
  Drag(note, {note.x, note.y + 25});
  EXPECT_EQ(Value(1, kSlotStepPitch + 7), 7) << "both are one note";
  EXPECT_TRUE(synth.history.Undo());
  EXPECT_EQ(Value(1, kSlotStepPitch + 6), 12) << "one drag, one step back";
  EXPECT_EQ(Value(1, kSlotStepPitch + 7), 12);

  window.Advance(500);
  window.Click(note);
  window.Advance(240);
  // The second press within 240 ms restores the step, and the button stays down for the drag that
  // follows.
  window.Press(note);
  EXPECT_EQ(Value(1, kSlotStepPitch + 6), 0);
  const Point other = StepAt(1, 1, 2);
  // Gives the other step a pitch of its own, so that a return to 0 can be seen.
  synth.PasteParam(ParamIndex::Block(1, kSlotStepPitch + 2), 5);
  window.Drag(other);
  window.Release(other);
  EXPECT_EQ(Value(1, kSlotStepPitch + 2), 0) << "restores all on its way";
}

TEST_F(BlockModulationTest, AnotherOscillatorPlaysTheSameSteps) {
  const IRECT& r = window.Find(kTagArpLinks)->mRECT;
  const Point third{r.L + r.Width() * 0.6f, r.T + 45};
  window.Click(third);
  // Link and arpeggiator switch are one step in the history: undo takes both back, redo brings
  // both again. A link of -1 means none, 0 the first oscillator.
  EXPECT_TRUE(synth.history.Undo());
  EXPECT_EQ(synth.arpLink[2], -1);
  EXPECT_EQ(Value(2, kSlotArpOn), 0);
  EXPECT_TRUE(synth.history.Redo());
  EXPECT_EQ(synth.arpLink[2], 0);
  EXPECT_EQ(Value(2, kSlotArpOn), 1);
  window.Advance(100);
  EXPECT_EQ(window.TextsAt(TestEditor::CentreOf(synth.editor->arpGrids[2])).back(),
            "Linked to OSC1");
  const Point note = StepAt(2, 1, 0);
  Drag(note, {note.x, note.y - 60});
  // The drag on a linked grid must not change the oscillator's own steps.
  EXPECT_EQ(Value(2, kSlotStepPitch), 0);
  window.Click(third);
  EXPECT_EQ(synth.arpLink[2], -1);
}

TEST_F(BlockModulationTest, AnLfosHandleIsDraggedOntoAKnobAndHeard) {
  const int volume = ParamIndex::Block(0, kSlotVolume);
  const auto swing = [&] {
    host.Note(60, 100, 0, 96000);
    const Sound sound = host.Render(96000);
    double least = 10, most = 0;
    // Windows of 2400 samples, leaving out the start and the end of the note, whose own rise and
    // fall would look like modulation.
    for (int from = 24000; from < 90000; from += 2400) {
      const double level = sound.Rms(0, from, from + 2400);
      least = std::min(least, level);
      most = std::max(most, level);
    }
    // The lower bound avoids a division by zero should the LFO silence a window completely.
    return most / std::max(least, 1e-9);
  };
  EXPECT_LT(swing(), 1.1);
  Drag(HandleOf(0, 1), KnobAt(volume));
  EXPECT_EQ(GetLinkDepth(synth, kSourceLfo + 1, volume), 1);
  EXPECT_FALSE(synth.editor->linkMode.IsLinking());
  EXPECT_GT(swing(), 1.5);

  Drag(HandleOf(0, 1), KnobAt(ParamIndex::Block(1, kSlotVolume)));  // of another oscillator
  // An LFO dropped on another oscillator's knob makes no link.
  EXPECT_EQ(GetLinks(synth, ParamIndex::Block(1, kSlotVolume)).size(), 0u);
}

TEST_F(BlockModulationTest, AClickOnAnArpeggiatorsOutputPicksIt) {
  const Point handle = TestEditor::CentreOf(window.Find(LfoTag(kTagArpSource, 1, 1)));
  window.Click(handle);
  // There are three outputs to an oscillator, so output 1 of oscillator 1 is number 1 * 3 + 1 = 4.
  EXPECT_EQ(synth.editor->linkMode.source, kSourceArp + 3 + 1);
  const int cutoff = ParamIndex::Block(1, kSlotCutoff);
  window.Click(KnobAt(cutoff));
  EXPECT_EQ(GetLinkDepth(synth, kSourceArp + 4, cutoff), 1);
}

TEST_F(BlockModulationTest, TabsShowTheirLfoAndCopyIt) {
  // The tab itself lies 76 to the left of its handle.
  const Point tab{HandleOf(0, 2).x - 76, HandleOf(0, 2).y};
  window.Click(tab);
  EXPECT_EQ(synth.panels.selectedLfoTab[0], 2);
  synth.PasteParam(ParamIndex::Block(0, LfoSlot(1, kLfoRate)), 7);
  // The first call copies LFO 1 of oscillator 0, the second pastes it into LFO 3 of oscillator 2,
  // so neither number has to match.
  CopyOrPaste(synth, {OscillatorPart::kLfos, 0, 1});
  CopyOrPaste(synth, {OscillatorPart::kLfos, 2, 3});
  EXPECT_NEAR(Value(2, LfoSlot(3, kLfoRate)), 7, 1e-9);
  EXPECT_TRUE(synth.history.Undo());
  EXPECT_NE(Value(2, LfoSlot(3, kLfoRate)), 7);
}

TEST_F(BlockModulationTest, NoteMasksChangeOneKeyOrThatOfAll) {
  const IRECT& r = window.Find(kTagNoteMask + 2)->mRECT;
  const float white = r.Width() / 7;
  // A mask with gaps shows that only the clicked key's bit is passed on and not the whole mask.
  synth.PasteParam(ParamIndex::Block(5, kSlotMidiMap), 0xF0F);
  window.Click({r.L + 1.5f * white, r.B - 5}, {.L = true, .A = true});  // D
  // D is bit 2: 0xFFF becomes 0xFFB here, and 0xF0F becomes 0xF0B in oscillator 5.
  EXPECT_EQ(Value(2, kSlotMidiMap), 0xFFB);
  EXPECT_EQ(Value(5, kSlotMidiMap), 0xF0B);
  window.Advance(500);
  window.Click({r.L + 0.8f * white, r.T + 0.57f * r.Height()});  // C sharp, in front of C and D
  // C sharp is bit 1, which takes 0xFFB to 0xFF9.
  EXPECT_EQ(Value(2, kSlotMidiMap), 0xFF9);
}

}  // namespace
}  // namespace zarvine
