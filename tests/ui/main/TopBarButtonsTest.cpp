/*
 * Clicks the buttons of the top bar by their tags and checks the layout, the overlays, the stored
 * settings and the sound. The bar has a full and two smaller forms; tests that need a compact
 * button first click kTagShowTopPanel once to leave the full one.
 */
#include "ui/main/TopBarButtons.h"

#include <gtest/gtest.h>

#include "engine/fx/PedalBoard.h"
#include "persistence/PanelState.h"
#include "plugin/Settings.h"
#include "plugin/Zarvine.h"
#include "support/TestEditor.h"
#include "support/TestHost.h"
#include "support/UserFolder.h"
#include "ui/main/PanicFlashOverlay.h"
#include "ui/routing/FXOverlay.h"
#include "ui/shell/ControlTags.h"
#include "ui/shell/Editor.h"

namespace zarvine {
namespace {

struct TopBarButtons : testing::Test {
  UserFolder user;
  TestHost host{iplug::Deliverable::Standalone};
  Zarvine& plugin = host.Make<Zarvine>();
  TestEditor editor{plugin};

  void Click(int tag, TestEditor::Mod mod = {.L = true}) {
    editor.Click(TestEditor::CentreOf(editor.Find(tag)), mod);
  }
};

TEST_F(TopBarButtons, ThreeFormsOfTheTopBarTakeTurns) {
  ASSERT_TRUE(editor.Graphics().Resize(1740, 1154, 1));
  // Left clicks go from the full 130 to 58, 28 and back to 130. The right click below goes the
  // other way round, from 130 straight to 28, stored as form 2.
  for (const float height : {58, 28, 130}) {
    Click(kTagShowTopPanel);
    EXPECT_EQ(plugin.editor->Metrics().GetTopPanelHeight(), height);
  }
  Click(kTagShowTopPanel, {.R = true});
  EXPECT_EQ(plugin.editor->Metrics().GetTopPanelHeight(), 28);
  EXPECT_NE(ReadFile(user / "settings.ini").find("\nhideTopPanel=2\n"), std::string::npos);
}

TEST_F(TopBarButtons, AltEndsWhereItsButtonIsGone) {
  Click(kTagShowTopPanel);
  Click(kTagCompactAlt);
  EXPECT_TRUE(plugin.editor->altLatched);
  // The full bar lacks the compact Alt button, so a latch left on could not be released there.
  Click(kTagShowTopPanel, {.R = true});  // back to the full top bar
  EXPECT_FALSE(plugin.editor->altLatched);
}

TEST_F(TopBarButtons, PanicSilencesAndFlashes) {
  EXPECT_TRUE(plugin.editor->panicFlashOverlay->IsHidden());
  host.Note(60, 100);
  EXPECT_GT(host.Render(4800).Peak(), 0.01);
  Click(kTagShowTopPanel);
  Click(kTagCompactPanic);
  EXPECT_FALSE(plugin.editor->panicFlashOverlay->IsHidden());
  EXPECT_EQ(host.Render(4800).Peak(0, 100), 0);  // after a short fade
  // The flash has to hide by itself, without another click.
  editor.Advance(520);
  EXPECT_TRUE(plugin.editor->panicFlashOverlay->IsHidden());
}

TEST_F(TopBarButtons, ThePedalsAreBypassedWithAltAndComeBackWithAClick) {
  Click(kTagShowTopPanel);
  Click(kTagCompactFx, {.L = true, .A = true});
  EXPECT_TRUE(plugin.pedals.IsBypassed());
  // While the pedals are bypassed, a plain click only brings them back; the overlay opens with the
  // next one.
  Click(kTagCompactFx);
  EXPECT_FALSE(plugin.pedals.IsBypassed());
  EXPECT_TRUE(plugin.editor->fxOverlay->IsHidden());
  Click(kTagCompactFx);
  EXPECT_FALSE(plugin.editor->fxOverlay->IsHidden());
}

TEST_F(TopBarButtons, HidingTheKeyboardLeavesTheBigKeys) {
  Click(kTagBigKeys);
  EXPECT_TRUE(plugin.panels.bigKeysMode);
  // Big keys need the bottom panel, so hiding it has to end their mode too.
  Click(kTagHideBottomPanel);
  EXPECT_FALSE(plugin.panels.bigKeysMode);
  EXPECT_TRUE(plugin.settings.hideBottomPanel);
}

}  // namespace
}  // namespace zarvine
