#include "framework/shell/MainWindow.h"

#include <gtest/gtest.h>

#include "framework/graphics/IGraphics.h"
#include "framework/shell/IPlugAPP.h"
#include "framework/x11/X11Window.h"
#include "support/FakeDevices.h"
#include "support/ScratchFolder.h"
#include "support/TestDisplay.h"
#include "support/ToolkitPlugin.h"
#include "support/WindowManager.h"

namespace iplug {
namespace {

using namespace igraphics;

TEST(MainWindow, ANewScaleComesWithItsSizeOrFitsWhatTheDesktopGives) {
  const TestDisplay display({.width = 2600, .height = 1800});
  WindowManager manager;
  const ScratchFolder folder;
  FakeAudio audio;
  audio.drivers = {"ALSA"};
  audio.devices = {{0, "Card", 2, 2, {48000}, 48000, 0, true, true}};
  FakeMidi midi;
  ProgramParts parts;
  parts.title = "Window";
  parts.dataFolder = folder / "data";
  parts.makePlugin = [](const InstanceInfo& instance) {  // sizes up to 3000 x 2000 units
    return std::make_unique<ToolkitPlugin>([](IGraphics&) {}, 1700, 1000, 0.5f, instance.host);
  };
  parts.sound.make = audio.Factory();
  parts.midi = midi.Make();
  parts.window = std::make_unique<MainWindow>("Window", [] { return nullptr; });
  SetWindowMaker(MakeX11Window);
  IPlugAPP app(std::move(parts));
  ASSERT_TRUE(app.Start());

  IGraphics& editor = *app.Plugin().GetUI();
  // Desktops take their time, and more of it while the machine is busy.
  const auto expectSize = [&](const std::string& expected) {
    std::string size;
    for (int i = 0; i < 100 && size != expected; ++i) {
      UiLoop::Get().Step(50'000'000);
      const WindowGeometry geometry = *editor.GetWindow()->Geometry();
      const PixelRect& place = geometry.window;
      size = std::to_string(place.Width()) + "x" + std::to_string(place.Height());
      // The editor is there before the window around it.
      if (geometry.topLevel.Width() != place.Width()) size += " already";
    }
    EXPECT_EQ(size, expected);
  };
  expectSize("850x500");
  EXPECT_TRUE(editor.Resize(1700, 1000, 1.5f));  // larger than the old scale allowed
  expectSize("2550x1500");
  EXPECT_TRUE(editor.Resize(1700, 1000, 2));  // larger than the screen
  expectSize("2600x1776");                    // which has a strip above it
  EXPECT_EQ(editor.DrawScale(), 2);
  EXPECT_EQ(editor.Width(), 1300);
  EXPECT_TRUE(editor.Resize(1700, 1000, 1.5f));
  expectSize("2550x1500");

  manager.tiles = true;
  EXPECT_TRUE(editor.Resize(1700, 1000, 1));
  expectSize("2550x1500");
  EXPECT_EQ(editor.DrawScale(), 1);
  EXPECT_EQ(editor.Width(), 2550);
  EXPECT_EQ(editor.Height(), 1500);
  manager.tiles = false;
  EXPECT_TRUE(editor.Resize(1700, 1000, 1.5f));
  expectSize("2550x1500");

  int width = 0, height = 0;
  const PixelRect before = editor.GetWindow()->Geometry()->window;
  ASSERT_TRUE(editor.GetWindow()->SetFullScreen(true, width, height));
  expectSize("2600x1800");  // all of the screen, without the strip
  EXPECT_TRUE(editor.Resize(1733, 1200, 1.5f));
  ASSERT_TRUE(editor.GetWindow()->SetFullScreen(false, width, height));
  EXPECT_TRUE(editor.Resize(1700, 1000, 1.5f));
  expectSize("2550x1500");
  EXPECT_EQ(editor.GetWindow()->Geometry()->window, before);

  EXPECT_TRUE(editor.Resize(1700, 1000, 0.5f));  // whose largest size is less than the screen
  expectSize("850x500");
  ASSERT_TRUE(editor.GetWindow()->SetFullScreen(true, width, height));
  expectSize("2600x1800");
  ASSERT_TRUE(editor.GetWindow()->SetFullScreen(false, width, height));

  EXPECT_TRUE(editor.Resize(200, 100, 0.25f));
  expectSize("50x25");
  audio.Main()->isGone = true;  // nobody would fade it out
  app.Stop();
  SetWindowMaker(nullptr);
}

}  // namespace
}  // namespace iplug
