#include "ui/kit/PictureDropTarget.h"

#include <gtest/gtest.h>

#include "framework/core/UiLoop.h"
#include "support/LocalServer.h"
#include "support/TestDrop.h"
#include "support/TestEditor.h"
#include "support/ToolkitPlugin.h"
#include "support/UserFolder.h"

namespace zarvine {
namespace {

struct PictureDrop : testing::Test {
  LocalServer server;
  ToolkitPlugin plugin{[](iplug::igraphics::IGraphics&) {}};
  TestEditor editor{plugin};
  std::vector<std::string> dropped;

  PictureDrop() {
    iplug::igraphics::IGraphics& graphics = editor.Graphics();
    graphics.SetDropTarget(std::make_unique<PictureDropTarget>(graphics));
    graphics.SetFileDropFunc([this](const std::vector<std::string>& paths, float x, float y) {
      dropped = paths;
      EXPECT_EQ(x, 30);
      EXPECT_EQ(y, 40);
    });
  }
  // Until a file has arrived or a box tells why not.
  void Drop(const std::map<std::string, std::string>& formats) {
    TestDrop offer;
    offer.formats = formats;
    editor.Graphics().GetDropTarget().DragEnter();
    editor.Graphics().GetDropTarget().Drop(offer, 30, 40);
    EXPECT_FALSE(editor.Graphics().dragOverActive);
    for (int i = 0; i < 1000 && dropped.empty() && !Box().IsOpen(); ++i) {
      std::this_thread::sleep_for(std::chrono::milliseconds(5));
      editor.Advance(20);
    }
  }
  iplug::igraphics::MessageBox& Box() { return editor.Graphics().GetMessageBox(); }
};

TEST_F(PictureDrop, ALinkArrivesAsAFile) {
  const std::string picture = std::string("\x89PNG\r\n\x1a\n") + std::string(100, 'x');
  server.Serve("/a picture", picture);
  Drop({{"text", server.Url("/a picture")}});
  ASSERT_EQ(dropped.size(), 1u);
  EXPECT_TRUE(dropped[0].ends_with(".png"));
  EXPECT_EQ(ReadFile(dropped[0]), picture);
  std::filesystem::remove(dropped[0]);
}

TEST_F(PictureDrop, AShortcutIsFollowedAndFilesGoOnAsTheyAre) {
  const ScratchFolder folder;
  server.Serve("/x", "<svg></svg>");
  WriteFile(folder / "A.URL", "[InternetShortcut]\nURL=" + server.Url("/x"));
  Drop({{"files", folder / "A.URL\n"}});
  ASSERT_EQ(dropped.size(), 1u);
  EXPECT_TRUE(dropped[0].ends_with(".svg"));
  std::filesystem::remove(dropped[0]);
  Drop({{"files", "/a.url\n/b.url\n"}, {"text", "http://no"}});
  EXPECT_EQ(dropped, (std::vector<std::string>{"/a.url", "/b.url"}));
}

TEST_F(PictureDrop, WhatIsNoPictureEndsInABox) {
  server.Serve("/page", "<html><svg></svg></html>");
  for (const std::string& link : {server.Url("/page"), server.Url("/none"), std::string("hello")}) {
    Drop({{"text", link}});
    ASSERT_TRUE(Box().IsOpen()) << link;
    EXPECT_TRUE(Box().Text().starts_with("The source URL did not return")) << Box().Text();
    editor.AnswerBox(iplug::igraphics::kResultOK);
  }
  EXPECT_TRUE(dropped.empty());
}

}  // namespace
}  // namespace zarvine
