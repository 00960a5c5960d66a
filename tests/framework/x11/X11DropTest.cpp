#include "framework/x11/X11Drop.h"

#include <gtest/gtest.h>

#include "framework/x11/DropFormats.h"
#include "framework/x11/X11Window.h"
#include "support/DragSource.h"
#include "support/TestDisplay.h"
#include "support/ToolkitPlugin.h"

namespace iplug::igraphics {
namespace {

struct Notes : DropTarget {
  explicit Notes(std::string& log) : log(log) {}
  void DragEnter() override { log += "enter "; }
  void DragLeave() override { log += "leave "; }
  void Drop(const DropOffer& offer, float x, float y) override {
    log += std::to_string(int(x)) + "," + std::to_string(int(y));
    for (const char* format :
         {"files", "UniformResourceLocator", "UniformResourceLocatorW", "text", "HTML Format"}) {
      if (const auto content = offer.Get(format)) {
        log += std::string(" ") + format + "=" +
               (content->size() < 100 ? *content : std::to_string(content->size()));
      }
    }
  }
  std::string& log;
};

class X11DropTest : public testing::Test {
 protected:
  ~X11DropTest() override {
    plugin.CloseEditor();
    SetWindowMaker(nullptr);
  }
  void OpenIn(uint32_t host) {
    SetWindowMaker(MakeX11Window);
    ASSERT_TRUE(plugin.OpenEditor(reinterpret_cast<void*>(uintptr_t(host))));
    plugin.GetUI()->SetDropTarget(std::make_unique<Notes>(log));
  }

  TestDisplay display;
  ToolkitPlugin plugin{[](IGraphics&) {}, 300, 200, 2};
  std::string log;
};

TEST_F(X11DropTest, FilesFromTheDesktopArriveInAHostsWindow) {
  const uint32_t host = display.MakeWindow(100, 50, 700, 500);
  OpenIn(host);
  EXPECT_TRUE(DragSource({{"text/uri-list", "file:///a%20b.wav\r\nfile:///c%2520.wav\r\n"},
                          {"text/plain", "/a b.wav"}})
                  .DropAt(120, 90));
  EXPECT_EQ(log, "enter 10,20 files=/a b.wav\n/c%20.wav\n text=/a b.wav");

  log.clear();
  const std::string longPath = "/" + std::string(200'000, 'x');
  EXPECT_TRUE(
      DragSource(DragSource::Offers{{"text/uri-list", "file://" + longPath}}).DropAt(120, 90));
  EXPECT_EQ(log, "enter 10,20 files=200002");
  EXPECT_FALSE(DragSource(DragSource::Offers{{"image/x-unknown", "1"}}).DropAt(120, 90));

  plugin.CloseEditor();
  EXPECT_FALSE(DragSource(DragSource::Offers{{"text/uri-list", "file:///a"}}).DropAt(120, 90));
}

TEST_F(X11DropTest, TheEditorUnderThePointerTakesTheDrop) {
  const uint32_t host = display.MakeWindow(100, 50, 1100, 500);
  const uint32_t right = display.MakeWindow(650, 0, 450, 500, host);
  OpenIn(host);
  std::string secondLog;
  ToolkitPlugin second{[](IGraphics&) {}, 300, 200, 1};
  ASSERT_TRUE(second.OpenEditor(reinterpret_cast<void*>(uintptr_t(right))));
  second.GetUI()->SetDropTarget(std::make_unique<Notes>(secondLog));
  const DragSource::Offers file{{"text/uri-list", "file:///a"}};
  EXPECT_TRUE(DragSource(file).DropAt(760, 60));
  EXPECT_EQ(secondLog, "enter 10,10 files=/a\n");
  EXPECT_TRUE(DragSource(file).DropAt(120, 70));
  EXPECT_EQ(log, "enter 10,10 files=/a\n");
  EXPECT_FALSE(DragSource(file).DropAt(730, 500)) << "none of them is there";
  plugin.CloseEditor();
  EXPECT_TRUE(DragSource(file).DropAt(760, 60));
  second.CloseEditor();
}

TEST_F(X11DropTest, AHostThatTakesDropsStillGetsItsOwn) {
  const uint32_t host = display.MakeWindow(100, 50, 1100, 500);
  display.TakeDrops(host);
  OpenIn(host);
  const DragSource::Offers file{{"text/uri-list", "file:///a"}};
  EXPECT_TRUE(DragSource(file).DropAt(120, 70));
  EXPECT_EQ(log, "enter 10,10 files=/a\n");
  DragSource(file).DropAt(1000, 500, 50);
  EXPECT_EQ(display.DragsOver(host), 2) << "it came, and where it is";
}

TEST_F(X11DropTest, BrowsersOfferLinksInSeveralForms) {
  OpenIn(0);
  EXPECT_TRUE(DragSource({{"text/uri-list", "https://a.b/c%20d.png\r\n"},
                          {"text/x-moz-url", std::string("h\0t\0", 4)},
                          {"text/html", "<img src='x'>"},
                          {"UTF8_STRING", "\xC3\xA4"},
                          {"text/plain", "?"}})
                  .DropAt(20, 40));
  EXPECT_EQ(log, "enter 10,20 UniformResourceLocator=https://a.b/c%20d.png\n" +
                     std::string(" UniformResourceLocatorW=h\0t\0", 29) +
                     " text=\xC3\xA4 HTML Format=<img src='x'>");
}

TEST(DropFormats, OnlyFilesOfThisMachineArePaths) {
  EXPECT_EQ(FilesOfList("# list\r\nfile://localhost/a\r\nFILE:/b%\r\nfile://else.where/c\r\n"
                        "file:///d%0Ae\r\nfile:///f%00g\r\nhttp://a.b/c"),
            "/a\n/b%\n");
  EXPECT_EQ(TextOfBytes(std::string("\xFF\xFE\xE4\0", 4)), "\xC3\xA4");
}

}  // namespace
}  // namespace iplug::igraphics
