/*
 * The panel of blocks is tested through clicks, drags and the wheel, with the results read from
 * the parameters and the engines. The fixture hides the pedals' board first, because the blocks
 * aren't shown under it. A slot names a control within a block, and Block turns block and slot
 * into the number of a parameter. The later tests draw a waveform by hand while a state is loaded
 * or saved, which is where window, effect and host meet.
 */
#include "fxedition/ui/block/BlocksPanel.h"

#include <gtest/gtest.h>

#include <thread>

#include "fxedition/engine/ZarvineFXDSP.h"
#include "fxedition/ui/ControlTags.h"
#include "fxedition/ui/EffectWindow.h"
#include "ui/kit/IPopupMenuControl.h"

namespace fxedition {
namespace {

using FxParamLayout::Block;

// The blocks, seen without the pedals' board above them.
class BlocksTest : public EffectWindow {
 protected:
  BlocksTest() {
    fx.editor->ShowBoard(false);
    editor.Advance(40);
  }

  void Click(Point at) {
    editor.Click(at);
    editor.Advance(400);
  }
  void Click(int tag) { Click(OpenedEditor::CentreOf(editor.Find(tag))); }
  // Looks at the first block only. Find passes over hidden controls, so a control on a page that
  // is turned away counts as not shown.
  bool Shows(int slot) { return Find<IControl>(Block(0, slot)) != nullptr; }
  // Takes the value in the parameter's own unit, such as 440 for a cutoff, and goes the way of a
  // control in the window.
  void Set(int block, int slot, double value) {
    const int param = Block(block, slot);
    fx.SendParameterValueFromUI(param, fx.GetParam(param)->Normalize(value));
  }
  double Value(int block, int slot) { return fx.ParamValue(Block(block, slot)); }

  void Choose(int param, int value) {
    Click(OpenedEditor::CentreOf(Find<IControl>(param)));
    auto* menus = static_cast<IPopupMenuControl*>(editor.Graphics().GetPopupPresenter());
    // The value serves as the number of the entry, so this works only for parameters whose menu
    // lists the values in order from 0.
    ASSERT_TRUE(menus->Choose({value}));
    editor.Advance(400);
  }
};

TEST_F(BlocksTest, OnePageOfABlockTakesThePlaceOfTheOther) {
  EXPECT_TRUE(Shows(kSlotTune));
  Click(kTagVocoderView);
  EXPECT_EQ(Value(0, kSlotVocoder), 1);
  EXPECT_TRUE(Shows(kSlotVocBands) && !Shows(kSlotTune) && !Shows(LfoSlot(0, kLfoRate)));
  Click(kTagDriveCrushView);
  EXPECT_TRUE(Shows(kSlotFxDrive) && !Shows(kSlotVocBands));
  // Opening one page has to switch the other one's button off, or two would claim the same place.
  EXPECT_EQ(editor.Find(kTagVocoderView)->GetValue(), 0);
  Click(kTagDriveCrushView);
  EXPECT_TRUE(Shows(kSlotTune) && !Shows(kSlotFxDrive));
  // Leaving the page only hides its controls; the effect that was switched on with it stays on.
  EXPECT_EQ(Value(0, kSlotFxOn), 1);  // still heard
  fx.editor->ShowBoard(true);
  EXPECT_FALSE(Shows(kSlotTune) || Shows(kSlotAttack));
}

TEST_F(BlocksTest, TabsShowOneLfoAndCopyThem) {
  const IRECT tabs = editor.Find(kTagLfoTabs)->mRECT;
  // Places are shares of the width, so they don't depend on how wide the tabs are drawn.
  const auto tab = [&](float share) {
    return Point{tabs.L + share * tabs.Width(), tabs.CentreY()};
  };
  EXPECT_TRUE(Shows(LfoSlot(0, kLfoRate)) && !Shows(LfoSlot(2, kLfoRate)));
  Click(tab(0.57f));
  EXPECT_TRUE(Shows(LfoSlot(2, kLfoRate)) && !Shows(LfoSlot(0, kLfoRate)));

  Set(0, LfoSlot(2, kLfoRate), 7);
  const float copy = (4 + 1 + 58 + 7) / tabs.Width();  // in its tab
  Click(tab(0.44f + copy));
  // A single LFO was taken, yet the button belongs to the second block's whole section. The third
  // LFO there gets the rate of 7, and its neighbour keeps 2.
  Click(kTagLfoCopy + 1);  // of a whole section: the same LFO there
  EXPECT_NEAR(Value(1, LfoSlot(2, kLfoRate)), 7, 1e-6);
  EXPECT_EQ(Value(1, LfoSlot(1, kLfoRate)), 2);
}

TEST_F(BlocksTest, PartsAreCopiedWithTwoClicks) {
  const struct {
    int tag, slot;
    double value;
  } parts[] = {{kTagBlockCopy, kSlotPan, 20},
               {kTagFilterCopy, kSlotCutoff, 440},
               {kTagLfoCopy, LfoSlot(3, kLfoGain), 30},
               {kTagShapeCopy, kSlotWaveform, 3}};
  // Adding to a tag gives the same button of a later block. The first pair of clicks takes and
  // releases the source, so the click on the third block starts a new copy and pastes nothing.
  // That one is released as well before the real copy from the first block to the second.
  for (const auto& part : parts) {
    Set(0, part.slot, part.value);
    Click(part.tag);
    Click(part.tag);  // taken back
    Click(part.tag + 2);
    EXPECT_NE(Value(0, part.slot), Value(2, part.slot));
    Click(part.tag + 2);
    Click(part.tag);
    Click(part.tag + 1);
    EXPECT_NEAR(Value(1, part.slot), part.value, 1e-6);
    // A paste ends the copy, so the next click on such a button takes a source again.
    EXPECT_FALSE(fx.copied);
    EXPECT_EQ(played.host.calls.back().what, TestHost::Call::ParametersChanged);
  }
}

TEST_F(BlocksTest, EveryStepCanBeReached) {
  const Point middle{900, 700};
  // More turns than the panel is long: it stops at its end, and the strip below has a fixed place.
  for (int i = 0; i < 40; ++i) editor.Wheel(middle, -1);
  editor.Advance(1000);
  // The last lowest one of the first block, and a whole octave above its default.
  const IRECT strip{25, 1129 - 33, 535, 1129};
  const Point last{strip.R - 10, strip.CentreY()};
  editor.Press(last);
  editor.Drag({last.x, last.y + 100});
  editor.Release({last.x, last.y + 100});
  EXPECT_NEAR(Value(0, kSlotStepVelocity + kArpSteps - 1), 0.5, 0.01);
}

TEST_F(BlocksTest, ALoadEndsWhatIsBeingDrawn) {
  // Saved before the custom wave is chosen, so loading it also has to close the drawing area.
  iplug::ByteChunk before;
  fx.SerializeState(before);
  Choose(Block(0, kSlotWaveform), kWaveCustom);
  const auto points = fx.engines[0]->customWave.points;
  const Point empty{600, 800};
  editor.Press(empty);
  editor.Drag({620, 780});
  // The new point is in the engine's wave during the drag already, not just after the release.
  EXPECT_EQ(fx.engines[0]->customWave.points.size(), points.size() + 1);
  fx.UnserializeState(before, 0);
  // The first drag after the load comes before the editor has had time to notice it, the next one
  // after that. Neither may write the dragged point into the loaded wave.
  editor.Drag({640, 700});
  editor.Advance(40);
  editor.Drag({660, 600});
  editor.Release({660, 600});
  EXPECT_EQ(fx.engines[0]->customWave.points, points);
  EXPECT_FALSE(fx.editor->blocks->IsDrawing());
}

// Saves come from the host's thread while the hand draws.
TEST_F(BlocksTest, WhatIsDrawnIsHeardAndSaved) {
  Choose(Block(0, kSlotWaveform), kWaveCustom);
  ASSERT_TRUE(fx.editor->blocks->IsDrawing());
  played.host.Note(69, 127);
  const Sound sine = played.host.Render(24000);
  // Note 69 sounds at 440 Hz, so 880 is its second harmonic, which the sine of a fresh custom wave
  // lacks.
  EXPECT_LT(sine.LevelAt(880, 0, 9600), 0.01);

  std::atomic<bool> drawn = false;
  std::thread host([&] {
    iplug::ByteChunk chunk;
    // Saves without a pause until the drawing is done, so that reading and changing the points
    // overlap.
    for (; !drawn; chunk.Clear()) fx.SerializeState(chunk);
  });
  const auto line = editor.FindText("Line");
  Click(*line);
  const IRECT plot{410, 387, 1330, 902};  // a saw from one corner to the other
  editor.Press({plot.L + 12, plot.B - 12});
  for (int i = 1; i <= 20; ++i) {
    const float share = float(i) / 20;
    // Twenty steps lead from the lower left to the upper right corner, 12 units inside the plot.
    editor.Drag(
        {plot.L + 12 + share * (plot.Width() - 24), plot.B - 12 - share * (plot.Height() - 24)});
  }
  editor.Release({plot.R - 12, plot.T + 12});
  // Has to come before the join, or the thread would never leave its loop.
  drawn = true;
  host.join();
  const Sound saw = played.host.Render(24000);
  // The second harmonic of a saw is half as strong as the first; 0.3 leaves room for a line drawn
  // by hand.
  EXPECT_GT(saw.LevelAt(880, 0, 9600), 0.3 * saw.LevelAt(440, 0, 9600));

  Click(*editor.FindText("Done"));
  EXPECT_FALSE(fx.editor->blocks->IsDrawing());
}

}  // namespace
}  // namespace fxedition
