/*
 * Works the settings panel of a standalone plugin with clicks and typed text, and checks that a
 * setting reaches the window, the engines and the settings.ini of the test's user folder. Rows are
 * looked up by the hint shown over them, so the tests don't depend on the order of the rows; boxes
 * and switches are then hit at an offset to the right of the found point. Open has to come before
 * Find, which searches the visible panel.
 */
#include "ui/main/SettingsOverlay.h"

#include <gtest/gtest.h>

#include "engine/ZarvineDSP.h"
#include "plugin/Settings.h"
#include "plugin/Zarvine.h"
#include "support/TestEditor.h"
#include "support/TestHost.h"
#include "support/UserFolder.h"
#include "ui/kit/HintTarget.h"
#include "ui/kit/IPopupMenuControl.h"
#include "ui/shell/Editor.h"
#include "ui/shell/HintTexts.h"

namespace zarvine {
namespace {

struct SettingsPanel : testing::Test {
  UserFolder user;
  TestHost host{iplug::Deliverable::Standalone};
  Zarvine& plugin = host.Make<Zarvine>();
  TestEditor editor{plugin};

  SettingsPanel() { Open(); }
  // The editor has only a toggle, so it is used just when the panel is hidden; otherwise it would
  // close it.
  void Open() {
    if (plugin.editor->settingsOverlay->IsHidden()) plugin.editor->ToggleSettingsOverlay();
    editor.Advance(20);
  }
  // Where the hint begins with this name.
  TestEditor::Point Find(const std::string& hint) {
    // Tries points 8 apart, row by row from the top, and returns the first whose hint begins with
    // the name, moved 4 inward from the edge. That is near the upper left corner of the row, from
    // which the tests count their offsets. The colon keeps a name from matching a longer one that
    // begins alike.
    const IControl* panel = plugin.editor->settingsOverlay;
    for (float y = 0; y < panel->mRECT.B; y += 8) {
      for (float x = 20; x < 480; x += 8) {
        if (HintOf(editor.Graphics(), *panel, x, y, GetHint).starts_with(hint + ":"))
          return {x + 4, y + 4};
      }
    }
    // The failure is recorded, but the test goes on with an empty point.
    ADD_FAILURE() << hint;
    return {};
  }
  void Enter(const std::string& hint, const std::string& text) {
    Open();
    editor.Click(Find(hint));
    ASSERT_TRUE(editor.Graphics().IsTextEntryOpen()) << hint;
    editor.Type(text);
    editor.KeyDown(IKeyPress::kEnter);
    editor.Advance(100);
  }
  std::string Stored() const { return ReadFile(user / "settings.ini"); }
};

TEST_F(SettingsPanel, TheWindowTakesTypedSizes) {
  Enter("Window Width", "1200");
  EXPECT_EQ(editor.Window().Width(), 1200);
  // The number at the start counts and the unit behind it is passed over.
  Enter("Window Height", "700 px");
  EXPECT_EQ(editor.Window().Height(), 700);
  EXPECT_TRUE(editor.FindText("W: 1200"));
  EXPECT_TRUE(editor.FindText("H: 700"));
  // Typed sizes are brought into a range: 100 becomes 400, and the number of twenty digits ends at
  // 4000 instead of overflowing. The bounded value is the one stored.
  Enter("Window Width", "100");
  EXPECT_EQ(editor.Graphics().Width(), 400);
  EXPECT_NE(Stored().find("\nwidth=400\n"), std::string::npos);
  Enter("Window Width", "99999999999999999999");
  EXPECT_EQ(editor.Graphics().Width(), 4000);
  Enter("Window Height", "x");
  EXPECT_EQ(editor.Graphics().Height(), 432);  // 300 below the top bar, in whole even pixels
}

TEST_F(SettingsPanel, AnotherScaleKeepsTheSizeInWholePixels) {
  ASSERT_TRUE(editor.Graphics().Resize(1010, 700, 0.5f));
  Open();
  // The box, right of its label.
  const auto row = Find("UI Scale");
  editor.Click({row.x + 300, row.y + 8});
  auto* menu = static_cast<IPopupMenuControl*>(editor.Graphics().GetPopupPresenter());
  ASSERT_TRUE(menu->Choose({1}));
  // 1010 times the new scale 0.55 is 555.5, no whole number; 1000 times 0.55 is 550.
  EXPECT_EQ(editor.Graphics().Width(), 1000);
  EXPECT_FLOAT_EQ(editor.Graphics().DrawScale(), 0.55f);
  // Later updates must not round the width again and let it creep.
  editor.Advance(200);
  EXPECT_EQ(editor.Graphics().Width(), 1000);
}

TEST_F(SettingsPanel, NumbersAreBroughtIntoTheirRange) {
  const auto row = Find("Global Tuning");
  const auto enter = [&](TestEditor::Point at, const std::string& text) {
    editor.Click(at);
    editor.Type(text);
    editor.KeyDown(IKeyPress::kEnter);
    editor.Advance(700);
  };
  const TestEditor::Point tuning{row.x + 300, row.y + 8};
  enter(tuning, "432.5");
  EXPECT_EQ(plugin.settings.globalTuning, 432.5);
  EXPECT_EQ(plugin.engines[3].tuning, 432.5);
  // The unit is applied: 0.441 kHz is 441.
  enter(tuning, "0.441 kHz");
  EXPECT_EQ(plugin.settings.globalTuning, 441);
  enter(tuning, "50 %");
  EXPECT_EQ(plugin.settings.globalTuning, 441);
  // A typed "nan" does parse as a number in many readers, but compares with nothing; it has to end
  // at the lower bound 240.
  enter(tuning, "nan");
  EXPECT_EQ(plugin.settings.globalTuning, 240);
  EXPECT_NE(Stored().find("\nglobalTuning=240\n"), std::string::npos);
}

TEST_F(SettingsPanel, SwitchesHoldAtOnceAndStay) {
  editor.Click(Find("Enable Oversampling"));
  // Checked before any Advance: the switch has to reach the engine at once, here as factor 1.
  EXPECT_FALSE(plugin.settings.enableOversampling);
  EXPECT_EQ(plugin.engines[0].oversampling, 1);
  editor.Advance(700);
  const auto hints = Find("Legacy hints");
  // Legacy hints are of no use while hints are off, so switching them on has to switch on both.
  plugin.settings.enableHints = false;
  editor.Click({hints.x + 340, hints.y + 12});
  EXPECT_TRUE(plugin.settings.legacyHints);
  EXPECT_TRUE(plugin.settings.enableHints);
  EXPECT_NE(Stored().find("\nenableOversampling=0\n"), std::string::npos);
  EXPECT_NE(Stored().find("\nlegacyHints=1\n"), std::string::npos);
  editor.Click({900, 600});
  EXPECT_TRUE(plugin.editor->settingsOverlay->IsHidden());
}

// The system's sign for an open microphone goes out with it.
TEST_F(SettingsPanel, TheMicrophonesSwitchOpensAndClosesIt) {
  // The microphone starts switched on, so the first click turns it off. The calls are cleared in
  // each round, so exactly one restart of the audio has to come from each click.
  for (bool on : {false, true}) {
    host.calls.clear();
    const auto row = Find("Enable Mic");
    editor.Click({row.x + 340, row.y + 12});
    EXPECT_EQ(plugin.WantsAudioInput(), on);
    ASSERT_EQ(host.calls.size(), 1u);
    EXPECT_EQ(host.calls[0].what, TestHost::Call::RestartAudio);
    editor.Advance(700);
  }
}

}  // namespace
}  // namespace zarvine
