#include <gtest/gtest.h>

#include "framework/core/UiLoop.h"
#include "framework/x11/X11Window.h"
#include "plugin/Zarvine.h"
#include "support/DragSource.h"
#include "support/LocalServer.h"
#include "support/Sound.h"
#include "support/TestDisplay.h"
#include "support/TestEditor.h"
#include "support/UserFolder.h"
#include "ui/overlays/SampleSlicerOverlay.h"
#include "ui/shell/Editor.h"

namespace zarvine {
namespace {

// Another program drags something onto the window on a real display.
struct DesktopDrop : testing::Test {
  UserFolder folder;
  TestDisplay display;
  Zarvine plugin{{}};

  DesktopDrop() {
    SetWindowMaker(MakeX11Window);
    EXPECT_TRUE(plugin.OpenEditor(nullptr));
  }
  ~DesktopDrop() override {
    plugin.CloseEditor();
    SetWindowMaker(nullptr);
  }
  bool DropOnWaveform(int oscillator, const DragSource::Offers& offers) {
    const auto at = TestEditor::CentreOf(plugin.editor->waveformMenus[size_t(oscillator)]);
    const float scale = plugin.GetUI()->TotalScale();
    return DragSource(offers).DropAt(int(at.x * scale), int(at.y * scale));
  }
  MessageBox& Box() { return plugin.GetUI()->GetMessageBox(); }
};

TEST_F(DesktopDrop, ASoundFileReachesTheOscillatorBeneath) {
  const std::string wav = folder / "one two.wav";
  WriteFile(wav, "");
  Sound{.channels = {std::vector<double>(1000, 0.5)}}.SaveWav(wav);
  std::string address = "file://" + wav;
  address.replace(address.find(' '), 1, "%20");
  EXPECT_TRUE(DropOnWaveform(1, {{"text/uri-list", address + "\r\n"}}));
  EXPECT_FALSE(plugin.editor->Find<SampleSlicerOverlay>()->IsHidden());
}

TEST_F(DesktopDrop, ALinkThatLeadsToNoPictureOrTooFarIsToldInABox) {
  LocalServer server;
  server.Serve("/page", "<html>");
  server.Serve("/huge", "\x89PNG\r\n\x1a\n" + std::string(67'108'864 - 7, 'x'));
  for (const char* path : {"/page", "/huge"}) {
    EXPECT_TRUE(DropOnWaveform(0, {{"text/uri-list", server.Url(path) + "\r\n"}}));
    for (int i = 0; i < 20'000 && !Box().IsOpen(); ++i) iplug::UiLoop::Get().Step(10'000'000);
    ASSERT_TRUE(Box().IsOpen()) << path;
    EXPECT_TRUE(Box().Text().starts_with("The source URL")) << Box().Text();
    Box().Answer(kResultOK);
  }
}

}  // namespace
}  // namespace zarvine
