#include <gtest/gtest.h>
#include <malloc.h>

#include "plugin/Settings.h"
#include "plugin/Zarvine.h"
#include "support/TestEditor.h"
#include "support/TestHost.h"
#include "support/UserFolder.h"
#include "ui/kit/WindowSnap.h"
#include "ui/main/ForwardingKeyboardControl.h"
#include "ui/shell/ControlTags.h"
#include "ui/shell/Editor.h"
#include "ui/shell/WindowSize.h"

namespace zarvine {
namespace {

TEST(LayoutEditor, ANewSizeMovesTheControlsAndMakesNone) {
  TestHost host;
  auto& plugin = host.Make<Zarvine>();
  TestEditor editor(plugin);
  IGraphics& graphics = editor.Graphics();
  const int controls = graphics.ControlCount();
  editor.Advance(100);
  EXPECT_EQ(graphics.Width(), 1740);
  EXPECT_EQ(graphics.Height(), 1156);  // whole even pixels at half scale
  for (const auto& [width, height] : {std::pair(1000, 700), std::pair(600, 400)}) {
    ASSERT_TRUE(graphics.Resize(width, height, 1));
    EXPECT_EQ(graphics.ControlCount(), controls);
    EXPECT_EQ(plugin.editor->mainPanel->mRECT, graphics.Bounds());
    const IRECT& keyboard = editor.Find(kTagKeyboard)->mRECT;
    EXPECT_EQ(keyboard.B, float(height - 5));
    EXPECT_LT(keyboard.R, float(width));
    EXPECT_GT(keyboard.Height(), 90);
  }
  plugin.settings.hideBottomPanel = true;
  plugin.editor->Layout();
  EXPECT_TRUE(editor.Find(kTagKeyboard)->IsHidden());
  plugin.settings = {};  // they are kept for the next start
  editor.Close();
  EXPECT_EQ(plugin.editor, nullptr);
  EXPECT_EQ(plugin.settings.width, 600);
  EXPECT_EQ(plugin.settings.height, 270);
}

TEST(LayoutEditor, TwoInstancesPlaySideBySide) {
  TestHost firstHost, secondHost;
  auto& first = firstHost.Make<Zarvine>();
  auto& second = secondHost.Make<Zarvine>();
  TestEditor firstEditor(first), secondEditor(second);
  const auto key = TestEditor::CentreOf(firstEditor.Find(kTagKeyboard));
  firstEditor.Press(key);
  EXPECT_GT(firstHost.Render(4800).Peak(), 0.01);
  EXPECT_EQ(secondHost.Render(4800).Peak(), 0);
  firstEditor.Close();
  secondEditor.Press(key);
  EXPECT_GT(secondHost.Render(4800).Peak(), 0.01);
}

TEST(LayoutEditor, AHundredOpeningsLeakNothing) {
  TestHost host;
  TestEditor editor(host.Make<Zarvine>());
  const auto openAndClose = [&](int times) {
    for (int i = 0; i < times; ++i) {
      editor.Close();
      editor.Open();
      editor.Advance(40);
    }
    return mallinfo2().uordblks;
  };
  const size_t before = openAndClose(10);  // caches have their size
  const size_t after = openAndClose(100);
  EXPECT_LT(after, before + 100'000);
}

TEST(WindowSize, SizesThatCantBeRightAreReplaced) {
  Settings settings;
  settings.width = 399;
  settings.height = 169;  // without the top bar
  settings.scale = 2.5f;
  const EditorSize size = StoredEditorSize(settings);
  EXPECT_EQ(size.width, 1740);
  EXPECT_EQ(size.height, 1154);
  EXPECT_EQ(size.scale, 0.5f);
  settings.height = 170;
  EXPECT_EQ(StoredEditorSize(settings).height, kLeastWindowHeight) << "the corner allows it";
}

TEST(WindowSize, OnlyTheProgramReturnsToTheFullScreen) {
  for (const auto kind : {iplug::Deliverable::Standalone, iplug::Deliverable::Vst3}) {
    const UserFolder user;
    TestHost host(kind);
    Zarvine& plugin = host.Make<Zarvine>();
    TestEditor editor(plugin);
    editor.Advance(300);
    const int windowed = editor.Graphics().Width();
    plugin.editor->ToggleFullScreen();
    const int whole = editor.Graphics().Width();
    ASSERT_NE(whole, windowed);
    editor.Close();
    editor.Open();
    EXPECT_EQ(editor.Graphics().Width(), windowed);
    editor.Advance(300);
    EXPECT_EQ(editor.Graphics().Width(), plugin.IsStandalone() ? whole : windowed);
    EXPECT_EQ(plugin.settings.fullScreen, plugin.IsStandalone());
    if (plugin.settings.fullScreen) plugin.editor->ToggleFullScreen();
    EXPECT_EQ(editor.Graphics().Width(), windowed);
  }
}

TEST(WindowSize, ComesBackAfterAScaleThatTheScreenWasTooSmallFor) {
  const UserFolder user;
  TestHost host;
  auto& plugin = host.Make<Zarvine>();
  TestEditor editor(plugin);
  editor.Advance(100);
  const auto widthAt = [&](float scale) {
    editor.Window().monitor = {0, 0, 1920, 1080};
    plugin.editor->ScaleWindow(scale);
    editor.Advance(100);
    return editor.Graphics().Width();
  };
  EXPECT_EQ(widthAt(1.5f), 1280);
  editor.Close();
  editor.Open();
  EXPECT_EQ(editor.Graphics().Width(), 1280);
  EXPECT_EQ(widthAt(0.5f), 1740);
  EXPECT_EQ(widthAt(1.5f), 1280);
  editor.DoubleClick({1270, 710});  // another wish
  EXPECT_EQ(widthAt(0.5f), 1600);
  EXPECT_EQ(widthAt(0.55f), 1600);
  editor.DoubleClick({1590, 1030});
  EXPECT_EQ(editor.Graphics().Height(), 1040) << "whole pixels";
  EXPECT_EQ(widthAt(1.5f), 1280);
  editor.Graphics().WindowResized(900, 600);  // by its frame: another one
  EXPECT_EQ(widthAt(0.5f), 600);
}

TEST(WindowSize, FitsASmallerScreenAndComesBackOnTheLargeOne) {
  const UserFolder user;
  TestHost host;
  auto& plugin = host.Make<Zarvine>();
  TestEditor editor(plugin);
  const auto openOn = [&](const iplug::igraphics::PixelRect& monitor) {
    editor.Close();
    editor.Open();
    editor.Window().monitor = monitor;
    editor.Advance(300);
    return editor.Graphics().Width();
  };
  constexpr iplug::igraphics::PixelRect kLarge{0, 0, 3840, 2160}, kSmall{0, 0, 1920, 1080};
  editor.Window().monitor = kLarge;
  plugin.editor->ScaleWindow(1.5f);
  EXPECT_EQ(openOn(kLarge), 1740);
  EXPECT_EQ(openOn(kSmall), 1280);
  EXPECT_EQ(openOn(kSmall), 1280);
  EXPECT_EQ(openOn(kLarge), 1740);

  openOn(kSmall);
  plugin.editor->ScaleWindow(0.5f);
  EXPECT_EQ(editor.Graphics().Width(), 1740);
  editor.Graphics().WindowResized(960, 540);  // as large as it can be there
  EXPECT_EQ(openOn(kSmall), 1920);
}

TEST(WindowSize, AFullScreenIsCoveredInWholePixels) {
  const struct {
    int monitor;
    float scale, screenScale;
    int units, pixels;
  } cases[] = {
      {2560, 1, 1.5f, 1706, 2559}, {1920, 0.5f, 1, 3840, 1920}, {1080, 0.75f, 1, 1440, 1080}};
  for (const auto& c : cases) {
    int pixels = 0;
    EXPECT_EQ(FitFullScreenDimension(c.monitor, 400, c.scale, c.screenScale, pixels), c.units);
    EXPECT_EQ(pixels, c.pixels);
  }
}

}  // namespace
}  // namespace zarvine
