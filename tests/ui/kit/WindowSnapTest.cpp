#include "ui/kit/WindowSnap.h"

#include <gtest/gtest.h>

#include "framework/graphics/HeadlessWindow.h"
#include "support/ToolkitPlugin.h"

namespace zarvine {
namespace {

// The desktop keeps a host's window on the screen, not the editor in it.
class EditorOfHost : public HeadlessWindow {
 public:
  std::optional<WindowGeometry> Geometry() const override {
    constexpr PixelRect kScreen{0, 0, 1920, 1080};
    constexpr int kToolbar = 40;
    const int bottom = Height() + kToolbar;
    return WindowGeometry{.monitor = kScreen,
                          .window = {0, kToolbar, Width(), bottom},
                          .topLevel = PixelRect{0, 0, Width(), bottom}.Intersect(kScreen)};
  }
};

// This host takes its pixels for units of a desktop scaled by 2.
class MagnifiedEditor : public HeadlessWindow {
 public:
  std::optional<WindowGeometry> Geometry() const override {
    return WindowGeometry{.monitor = {0, 0, 2560, 1600},
                          .window = {0, 0, Width(), Height()},
                          .topLevel = {0, 0, 2 * Width(), 2 * Height()}};
  }
};

class AgreeingHost : public iplug::HostLink {
 public:
  int asked = 0;

 private:
  bool RequestResize(int, int) override {
    ++asked;
    return true;
  }
};

TEST(ScreenFit, FindsAnEditorThatItsHostsWindowCutsOff) {
  AgreeingHost host;
  ToolkitPlugin plugin([](IGraphics&) {}, 1740, 1156, 1.5f, &host);
  SetWindowMaker([](IGraphics&) { return std::make_unique<EditorOfHost>(); });
  ASSERT_TRUE(plugin.OpenEditor(nullptr));
  SetWindowMaker(nullptr);
  WindowSettings settings{.width = 1740, .height = 1156 - kTopBarHeight};
  ScreenFit fit;
  for (int tick = 0; tick < 20; ++tick) fit.Tick(*plugin.GetUI(), settings);
  EXPECT_EQ(plugin.GetUI()->WindowSize().width, 1920);
  EXPECT_EQ(plugin.GetUI()->WindowSize().height, 1038);
  plugin.CloseEditor();
}

TEST(ScreenFit, LeavesAnEditorWhoseHostMadeTooLargeAWindow) {
  AgreeingHost host;
  ToolkitPlugin plugin([](IGraphics&) {}, 1740, 1156, 1, &host);
  SetWindowMaker([](IGraphics&) { return std::make_unique<MagnifiedEditor>(); });
  ASSERT_TRUE(plugin.OpenEditor(nullptr));
  SetWindowMaker(nullptr);
  WindowSettings settings{.width = 1740, .height = 1156 - kTopBarHeight};
  ScreenFit fit;
  for (int tick = 0; tick < 20; ++tick) fit.Tick(*plugin.GetUI(), settings);
  EXPECT_EQ(host.asked, 0);
  plugin.CloseEditor();
}

TEST(EvenWindowSize, LetsAHostFirstTellTheOldSizeOnceMore) {
  AgreeingHost host;
  ToolkitPlugin plugin([](IGraphics&) {}, 1740, 1156, 0.5f, &host);
  SetWindowMaker([](IGraphics&) { return std::make_unique<HeadlessWindow>(); });
  ASSERT_TRUE(plugin.OpenEditor(nullptr));
  SetWindowMaker(nullptr);
  IGraphics& editor = *plugin.GetUI();
  EvenWindowSize even;
  float kept = 0;
  const auto wait = [&] {
    for (int tick = 0; tick < 20; ++tick) even.Tick(editor, kept);
  };
  wait();
  ASSERT_TRUE(editor.Resize(1736, 1152, 0.75f));
  editor.WindowResized(870, 578);
  even.Tick(editor, kept);
  editor.WindowResized(1302, 864);
  wait();
  EXPECT_EQ(host.asked, 1);

  editor.WindowResized(1301, 863);
  wait();
  EXPECT_EQ(host.asked, 2);
  EXPECT_EQ(editor.WindowSize().width % 2, 0);
  EXPECT_EQ(editor.WindowSize().height % 2, 0);
  plugin.CloseEditor();
}

}  // namespace
}  // namespace zarvine
