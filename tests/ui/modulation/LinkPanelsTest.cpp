/*
 * Tests the macro, performance and link matrix panels by driving an editor window with resizes,
 * clicks, drags and keys. What a gesture did is read back from the plugin's links, names and
 * history; what the user would see is read from control rectangles, drawn texts and draw counts.
 * One fixture gives each test a fresh host, plugin and window. Tests call Advance between a change
 * and a look at drawn text, so that the window can catch up first.
 */
#include <gtest/gtest.h>

#include <algorithm>

#include "persistence/History.h"
#include "plugin/ModLinks.h"
#include "plugin/Zarvine.h"
#include "support/TestEditor.h"
#include "support/TestHost.h"
#include "ui/modulation/LinkMatrixOverlay.h"
#include "ui/modulation/MacroOverlay.h"
#include "ui/modulation/PerformanceOverlay.h"
#include "ui/oscillator/BlendModeButton.h"
#include "ui/shell/ControlTags.h"
#include "ui/shell/Editor.h"

namespace zarvine {
namespace {

class LinkPanels : public testing::Test {
 protected:
  LinkPanels() { editor.Graphics().Resize(1740, 1154, 1); }  // the last size was kept

  bool Shows(TestEditor::Point at, const std::string& text) {
    const auto texts = editor.TextsAt(at);
    return std::find(texts.begin(), texts.end(), text) != texts.end();
  }

  // The order matters: the host makes the plugin and the editor is built on the plugin. All three
  // exist before the constructor body above resizes the window.
  TestHost host;
  Zarvine& plugin = host.Make<Zarvine>();
  TestEditor editor{plugin};
};

TEST_F(LinkPanels, MacrosStandInAsManyRowsAsTheWindowNeeds) {
  Editor& window = *plugin.editor;
  window.ShowPanel(window.macroOverlay, true);
  for (int macro = 0; macro < kMacros; ++macro) {
    ToggleLink(plugin, kSourceVelocity, kParamMacro + macro);
  }
  editor.Advance(40);
  // The widths sit on both sides of two limits: 680 still fits in a height of 80, 679 needs 138,
  // 360 keeps 138, and 359 needs 260.
  for (const auto& [width, height] : {std::pair(680, 80), {679, 138}, {360, 138}, {359, 260}}) {
    ASSERT_TRUE(window.graphics.Resize(width, 900, 1));
    EXPECT_EQ(window.macroOverlay->mRECT.Height(), float(height)) << width;
    for (int macro = 0; macro < kMacros; ++macro) {
      const IRECT& label = editor.Find(kTagMacroPanelLabel + macro)->mRECT;
      EXPECT_TRUE(window.macroOverlay->mRECT.Contains(label)) << width << " " << macro;
      const auto handle = TestEditor::CentreOf(editor.Find(kTagMacroPanelLink + macro));
      EXPECT_EQ(window.graphics.TopControlAt(handle.x, handle.y),
                editor.Find(kTagMacroPanelLink + macro));
    }
    const IRECT& panel = window.macroOverlay->mRECT;  // its cross
    // The overlay itself has to be on top here, since a label or handle reaching into this corner
    // would take the press instead.
    EXPECT_EQ(window.graphics.TopControlAt(panel.R - 14, panel.T + 12), window.macroOverlay);
  }
}

TEST_F(LinkPanels, ThePerformancePanelHasWhatTheRowBelowHasNoRoomFor) {
  Editor& window = *plugin.editor;
  window.ShowPanel(window.performanceOverlay, true);
  for (const int width : {1700, 1100, 700, 500, 400}) {
    ASSERT_TRUE(window.graphics.Resize(width, 900, 1));
    int missing = 0;
    IRECT around;
    for (int i = 0; i < 8; ++i) {
      const IControl* handle = editor.Find(kTagPerformanceSource + i);
      if (handle->IsHidden()) continue;
      ++missing;
      EXPECT_TRUE(window.performanceOverlay->mRECT.Contains(handle->mRECT)) << width << " " << i;
      // Each visible handle is compared with the visible one before it; the first meets an empty
      // rectangle.
      EXPECT_FALSE(around.Intersects(handle->mRECT)) << width << " " << i;
      around = handle->mRECT;
    }
    // Nothing may be missing at 1700, and at least one handle must show at each narrower width.
    EXPECT_EQ(missing == 0, width == 1700) << width;
  }
}

TEST_F(LinkPanels, ATypedMacroNameIsTheHostsName) {
  editor.Advance(100);
  const auto label = TestEditor::CentreOf(editor.Find(kTagMacroLabel + 3));
  // Eleven below the centre is already outside the part that opens the text entry.
  editor.Click({label.x, label.y + 11});
  EXPECT_FALSE(editor.Graphics().IsTextEntryOpen());
  editor.Click(label);
  ASSERT_TRUE(editor.Graphics().IsTextEntryOpen());
  editor.Type("Air");
  editor.KeyDown(IKeyPress::kEnter);
  EXPECT_EQ(plugin.GetParam(kParamMacro + 3)->Name(), "Air");
  editor.Advance(40);
  EXPECT_TRUE(Shows(label, "Air"));
  // One step back restores both the plugin's own name and the one the host sees.
  EXPECT_TRUE(plugin.history.Undo());
  EXPECT_EQ(plugin.macroNames[3], "Macro 4");
  EXPECT_EQ(plugin.GetParam(kParamMacro + 3)->Name(), "Macro 4");
}

TEST_F(LinkPanels, TheMatrixListsSetsAndRemovesLinks) {
  ToggleLink(plugin, kSourceMacro + 1, kSlotCutoff);
  editor.Advance(100);
  editor.Click(TestEditor::CentreOf(editor.Find(kTagLinkMatrixButton)));
  editor.Advance(100);
  const IControl* matrix = editor.Find(kTagLinkMatrix);
  ASSERT_FALSE(matrix->IsHidden());
  const IRECT& area = matrix->mRECT;
  // The contents are laid out as a block of 860 by 620 around the centre, so half of each leads to
  // its corner.
  const float left = area.CentreX() - 430, top = area.CentreY() - 310;
  EXPECT_TRUE(Shows({left + 40, top + 610}, "1 LINK  |  DRAG FADERS  |  X REMOVES"));
  // The first row of the first group.
  const float y = top + 45 + 8 + 8 + 28 + 17;
  EXPECT_TRUE(Shows({left + 40, y}, "Macro 2"));
  const TestEditor::Point fader{left + 330, y}, cross{left + 860 - 14 - 4 - 13, y};
  editor.Press(fader);
  editor.Drag({fader.x - 480, fader.y});
  editor.Release({fader.x - 480, fader.y});
  EXPECT_NEAR(GetLinkDepth(plugin, kSourceMacro + 1, kSlotCutoff), 0.53, 0.02);
  // Without the wait, the press on the cross could count as the second click of the one on the
  // fader.
  editor.Advance(600);
  editor.Click(cross);
  EXPECT_TRUE(GetAllLinks(plugin).empty());
  editor.KeyDown(IKeyPress::kEscape);
  EXPECT_TRUE(matrix->IsHidden());
}

// It is redrawn while sources move: the blocks behind it must not draw with it.
TEST_F(LinkPanels, TheMatrixDrawsAlone) {
  Editor& window = *plugin.editor;
  window.ShowOverlay(window.linkMatrixOverlay, true);
  editor.Advance(100);
  const IControl* behind = window.blendModeButtons[0];
  const int64_t before = editor.DrawCalls(behind), own = editor.DrawCalls(window.linkMatrixOverlay);
  // Marks the matrix for redrawing without triggering its action, so the next frame has a reason
  // to draw it.
  window.linkMatrixOverlay->SetDirty(false);
  window.graphics.Frame();
  // Its own count must grow, or an unchanged count behind it would prove nothing.
  EXPECT_GT(editor.DrawCalls(window.linkMatrixOverlay), own);
  EXPECT_EQ(editor.DrawCalls(behind), before);
}

}  // namespace
}  // namespace zarvine
