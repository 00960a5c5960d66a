#include "ui/shell/HintOverlay.h"

#include <gtest/gtest.h>

#include "plugin/Settings.h"
#include "plugin/Zarvine.h"
#include "support/TestEditor.h"
#include "support/TestHost.h"
#include "support/UserFolder.h"
#include "ui/kit/HintSource.h"
#include "ui/kit/HintTarget.h"
#include "ui/oscillator/ArpGridControl.h"
#include "ui/oscillator/ModulatableKnob.h"
#include "ui/shell/ControlTags.h"
#include "ui/shell/Editor.h"
#include "ui/shell/HintTexts.h"

namespace zarvine {
namespace {

// Explains itself in as many lines as it is told, wherever the pointer is.
class Speaker : public IControl, public HintSource {
 public:
  explicit Speaker(const IRECT& r) : IControl(r) { mIgnoreMouse = true; }
  void Draw(IGraphics&) override {}
  std::string HintTextAt(float, float) const override { return text; }
  std::string text = "Speaker: It speaks.";
};

struct HintOverlayTest : testing::Test {
  UserFolder folder;
  TestHost host;
  Zarvine& plugin = host.Make<Zarvine>();
  TestEditor editor{plugin};
  Speaker* speaker = nullptr;
  HintOverlay* hints = nullptr;

  HintOverlayTest() {
    editor.Graphics().Resize(1000, 700, 1);
    speaker = editor.Graphics().AttachControl(new Speaker(editor.Graphics().Bounds()));
    hints = plugin.editor->hintOverlay;
    plugin.settings.legacyHints = true;
  }
  void Wait(int ticks) { editor.Advance(20 * ticks); }
  bool Says(const std::string& text, TestEditor::Point at) {
    const std::vector<std::string> texts = editor.TextsAt(at);
    return std::find(texts.begin(), texts.end(), text) != texts.end();
  }
};

bool NeedsNoHint(int tag) {
  constexpr int kNothingToOperate[] = {kTagScrollPanel,       kTagTopBarLine,
                                       kTagBottomPanel,       kTagSourceRow,
                                       kTagWheelRatioCaption, kTagBendRangeCaption};
  const auto& all = kNothingToOperate;
  return std::find(std::begin(all), std::end(all), tag) != std::end(all) ||
         (tag >= kTagLfoSyncLed && tag < kTagLfoNoiseSeed) ||  // the switch beside it has one
         tag == kTagKeyboard ||                                // it would be in the way
         tag == kTagOscRouting;                                // only its swap buttons have one
}

TEST_F(HintOverlayTest, ExplainsWhatLiesBelowTheShadesOfABlock) {
  speaker->text.clear();
  const ModulatableKnob* knob = nullptr;
  for (const ModulatableKnob* candidate : plugin.editor->modulatableKnobs) {
    if (candidate->GetParamIdx() == kSlotUnison) knob = candidate;
  }
  const IRECT dial = knob->LinkArea();
  const HintTarget target =
      FindHintTarget(editor.Graphics(), dial.CentreX(), dial.CentreY(), GetHint);
  EXPECT_EQ(target.text, GetHint(kSlotUnison, -1));
}

TEST_F(HintOverlayTest, ExplainsEveryControlThatHasATag) {
  const IGraphics& graphics = editor.Graphics();
  for (int i = 0; i < graphics.ControlCount(); ++i) {
    const IControl* control = graphics.GetControl(i);
    const int tag = graphics.TagOf(control);
    if (tag == kNoTag || NeedsNoHint(tag)) continue;
    EXPECT_NE(
        HintOf(graphics, *control, control->mRECT.CentreX(), control->mRECT.CentreY(), GetHint), "")
        << tag;
  }
}

TEST_F(HintOverlayTest, KnowsThePartsOfTheStepGrid) {
  const IControl& grid = *plugin.editor->arpGrids[0];
  const IRECT& r = grid.mRECT;
  const auto hint = [&](float x, float y) {
    return HintOf(editor.Graphics(), grid, x, y, GetHint);
  };
  EXPECT_EQ(hint(r.R - 1, r.T + 119).substr(0, 9), "Velocity:");
  EXPECT_EQ(hint(r.CentreX(), r.T + 60).substr(0, 6), "Pitch/");
  EXPECT_EQ(hint(r.CentreX(), r.T + 10).substr(0, 6), "Joint:");
  EXPECT_EQ(hint(r.L + 1, r.T + 10), "");
}

TEST_F(HintOverlayTest, KnowsThePartsOfOverlays) {
  const auto hints = [&](const IControl& overlay, float y) {
    std::string all;
    for (float x = 5; x < 1000; x += 10)
      all += HintOf(editor.Graphics(), overlay, x, y, GetHint) + "\n";
    return all;
  };
  const auto& arrangement = *editor.Find(kTagSequencer);
  plugin.editor->ShowMidiSequencer();
  const std::string bar = hints(arrangement, arrangement.mRECT.T + 20);
  for (const char* part : {"Done: ", "Play: ", "REC: "}) {
    EXPECT_NE(bar.find(part), std::string::npos) << part << bar;
  }
  plugin.editor->HideMidiSequencer();
  plugin.editor->ToggleMacroPanel();
  const IControl& macros = *editor.Find(kTagMacroPanel);
  EXPECT_NE(hints(macros, macros.mRECT.T + 10).find("\nHide Macros: "), std::string::npos);
}

TEST_F(HintOverlayTest, ComesUpBesideARestingPointerInEveryCorner) {
  for (const TestEditor::Point corner : {TestEditor::Point{1, 1}, {998, 1}, {1, 698}, {998, 698}}) {
    editor.Move(corner);
    Wait(48);
    const float x = corner.x < 500 ? 60 : 900, y = corner.y < 350 ? 47 : 620;
    EXPECT_FALSE(hints->IsHit(x, y)) << "a second hasn't passed";
    Wait(20);
    EXPECT_TRUE(hints->IsHit(x, y)) << corner.x << ", " << corner.y;
    editor.Move({500, 350});
    Wait(12);
    EXPECT_FALSE(hints->IsHit(x, y));
  }
}

TEST_F(HintOverlayTest, ThePointerCanGoToTheButtonThatDisablesThem) {
  editor.Move({300, 300});
  Wait(70);
  ASSERT_TRUE(Says("Speaker: It speaks.", {350, 345}));
  editor.Move({310, 315});
  Wait(1);
  editor.Move({400, 380});
  Wait(5);
  ASSERT_TRUE(Says("Disable hints", {425, 388}));
  editor.Click({425, 388});
  EXPECT_FALSE(plugin.settings.enableHints);
  editor.Move({300, 300});
  Wait(100);
  EXPECT_FALSE(hints->IsHit(350, 345));
}

TEST_F(HintOverlayTest, TheRingExplainsWhatItIsDraggedOn) {
  hints->SetHelpMode(true);
  EXPECT_TRUE(Says("Drag to an element for hints", {500, 282}));
  speaker->text = "First\nsecond\nthird\n4\n5\n6\n7\n8\n9\n10\n11\n12\n13\n14\n15\n16\n17\n18\n19";
  editor.Press({505, 350});
  editor.Drag({505, 200});
  editor.Release({505, 200});
  Wait(37);
  EXPECT_FALSE(Says("First", {570, 280}));
  Wait(4);
  EXPECT_TRUE(Says("First", {570, 280}));
  EXPECT_TRUE(Says("Down", {632, 665}));
  editor.Click({632, 665});
  Wait(1);
  EXPECT_TRUE(Says("second", {570, 280}));
  editor.Click({710, 665});  // Hide
  EXPECT_FALSE(hints->IsHelpMode());
}

}  // namespace
}  // namespace zarvine
