// Keys that mean the same whatever covers the window.
#include <gtest/gtest.h>

#include <algorithm>

#include "persistence/PanelState.h"
#include "plugin/Settings.h"
#include "plugin/Zarvine.h"
#include "support/TestEditor.h"
#include "support/TestHost.h"
#include "support/UserFolder.h"
#include "ui/kit/AboutOverlayControl.h"
#include "ui/kit/AnnouncerOverlay.h"
#include "ui/main/SettingsOverlay.h"
#include "ui/modulation/LinkMatrixOverlay.h"
#include "ui/oscillator/CustomWaveEditor.h"
#include "ui/oscillator/ModulatableKnob.h"
#include "ui/routing/FXOverlay.h"
#include "ui/routing/RoutingMatrixOverlay.h"
#include "ui/shell/ControlTags.h"
#include "ui/shell/Editor.h"
#include "ui/shell/HintOverlay.h"
#include "ui/shell/SequencerView.h"

namespace zarvine {
namespace {

struct EditorKeys : testing::Test {
  UserFolder user;
  TestHost host{iplug::Deliverable::Standalone};
  Zarvine& plugin = host.Make<Zarvine>();
  TestEditor window{plugin};
  Editor& editor = *plugin.editor;

  EditorKeys() {
    window.Advance(300);
    window.KeyDown(IKeyPress::kEscape);  // today's news
    const auto pan = std::find_if(editor.modulatableKnobs.begin(), editor.modulatableKnobs.end(),
                                  [](const auto* k) { return k->GetParamIdx() == kSlotPan; });
    const auto at = TestEditor::CentreOf(*pan);
    window.Press(at);
    window.Drag({at.x, at.y - 40});
    window.Release({at.x, at.y - 40});
    window.Advance(300);
  }
  void Press(int code, bool control = false, bool shift = false, bool alt = false) {
    const IKeyPress key{.code = code, .text = "", .S = shift, .C = control, .A = alt};
    for (const bool up : {false, true}) editor.graphics.Key(key, up);
    window.Advance(100);
  }
  bool IsTurned() const { return plugin.ParamValue(kSlotPan) > 0; }
  void Click(ControlTag tag) {
    window.Click(TestEditor::CentreOf(window.Find(tag)));
    window.Advance(300);
  }
};

TEST_F(EditorKeys, UndoRedoAndTheFullScreenWorkBehindEveryOverlay) {
  for (Overlay* overlay : editor.overlays) {
    const auto isOpen = [&] { return !overlay->IsHidden(); };
    SCOPED_TRACE(typeid(*overlay).name());
    editor.ShowOverlay(overlay, true);
    Press('Z', true, false, true);  // with Alt it is another key
    EXPECT_TRUE(IsTurned());
    Press('Z', true);
    EXPECT_FALSE(IsTurned());
    Press('Z', true, true);
    EXPECT_TRUE(IsTurned());
    Press('Z', true);
    Press('Y', true);
    EXPECT_TRUE(IsTurned());
    Press(IKeyPress::kEnter, true);
    EXPECT_TRUE(plugin.settings.fullScreen);
    EXPECT_TRUE(isOpen());
    Press(IKeyPress::kEscape);
    EXPECT_FALSE(isOpen());
    EXPECT_TRUE(plugin.settings.fullScreen);
    Press(IKeyPress::kEscape);
    EXPECT_FALSE(plugin.settings.fullScreen);
  }
}

TEST_F(EditorKeys, EscapeEndsHelpAndBigKeysBeforeTheFullScreen) {
  Press(IKeyPress::kEnter, true);
  editor.SetBigKeysMode(true);
  editor.hintOverlay->SetHelpMode(true);
  Press(IKeyPress::kEscape);
  EXPECT_FALSE(editor.hintOverlay->IsHelpMode());
  EXPECT_TRUE(plugin.panels.bigKeysMode);
  Press(IKeyPress::kEscape);
  EXPECT_FALSE(plugin.panels.bigKeysMode);
  EXPECT_TRUE(plugin.settings.fullScreen);
}

TEST_F(EditorKeys, BelongToATextThatIsTyped) {
  Press(IKeyPress::kEnter, true);
  Click(kTagPolyphony);
  ASSERT_TRUE(editor.graphics.IsTextEntryOpen());
  Press('Z', true);
  Press('Y', true);
  EXPECT_TRUE(IsTurned());
  Press(IKeyPress::kEscape);
  EXPECT_FALSE(editor.graphics.IsTextEntryOpen());
  EXPECT_TRUE(plugin.settings.fullScreen);
}

TEST_F(EditorKeys, LeaveAnOpenMenuInOrder) {
  Press(IKeyPress::kEnter, true);
  Click(kTagScaleMenu);
  ASSERT_TRUE(editor.graphics.PopupOwner());
  Press('Z', true);
  EXPECT_FALSE(editor.graphics.PopupOwner()) << "it would bring back what was there before";
  EXPECT_FALSE(IsTurned());
  window.Advance(500);
  Click(kTagScaleMenu);
  ASSERT_TRUE(editor.graphics.PopupOwner());
  Press(IKeyPress::kEscape);
  EXPECT_FALSE(editor.graphics.PopupOwner());
  EXPECT_TRUE(plugin.settings.fullScreen);
}

}  // namespace
}  // namespace zarvine
