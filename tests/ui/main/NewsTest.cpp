/*
 * Lets the editor ask a local server for news and versions and checks what it makes of the
 * answers. The fixture points the instrument's settings at that server; a click, an opening or a
 * direct call starts a request, and WaitFor steps the editor until the answer is in. All tests
 * share the client behind NewsClient::Get(), so what one has asked can still matter to the next.
 */
#include "ui/kit/NewsClient.h"

#include <gtest/gtest.h>

#include "framework/core/Clock.h"
#include "plugin/Settings.h"
#include "plugin/Zarvine.h"
#include "support/LocalServer.h"
#include "support/TestEditor.h"
#include "support/TestHost.h"
#include "support/UserFolder.h"
#include "ui/kit/AnnouncerOverlay.h"
#include "ui/shell/ControlTags.h"
#include "ui/shell/Editor.h"

namespace zarvine {
namespace {

struct News : testing::Test {
  // Folder, clock and server are built before the instrument and outlive it, since members are
  // destroyed in reverse order.
  UserFolder user;
  FakeClock clock;
  LocalServer server;
  TestHost host{iplug::Deliverable::Standalone};
  Zarvine& plugin = host.Make<Zarvine>();

  News() {
    plugin.settings.newsServerHost = "localhost";
    plugin.settings.newsServerPort = server.Port();
    // Behind the pause after what an earlier test has asked: its clock began at the same time.
    static int tests = 0;
    // Being static, the count goes on from test to test: the first moves the clock by one minute,
    // the second by two.
    clock.Advance(++tests * 60'000 * kMillisecond);
    // With today's date an opening editor doesn't show news by itself; openToday() below clears it
    // to bring that about.
    plugin.settings.lastLaunchDate = iplug::LocalTime("%Y-%m-%d");
  }
  // Until `done`, in real time, since the server has one of its own.
  template <typename Done>
  static bool WaitFor(TestEditor& editor, Done&& done) {
    // Gives up after 1000 rounds, at least 5 seconds of real time and 20 of the editor's.
    for (int i = 0; i < 1000 && !done(); ++i) {
      std::this_thread::sleep_for(std::chrono::milliseconds(5));
      editor.Advance(20);
    }
    return done();
  }
};

TEST_F(News, TheUpdateButtonTellsWhatTheServerSays) {
  server.Serve("/version.json", R"({"latest_version": "1.0.64"})");
  TestEditor editor(plugin);
  const auto button = TestEditor::CentreOf(editor.Find(kTagUpdate));
  const auto shows = [&](const char* text) { return editor.TextsAt(button).back() == text; };
  editor.Click(button);
  EXPECT_TRUE(shows("CHECKING"));
  const NewsClient::Version& version = NewsClient::Get().LatestVersion();
  ASSERT_TRUE(WaitFor(editor, [&] { return version.isNewer; }));
  editor.Advance(20);
  EXPECT_TRUE(shows("UPDATE"));
  // The document holds nothing but a version number, and this click ends in a failure that is
  // shown only for a while.
  editor.Click(button);
  EXPECT_TRUE(shows("FAILED"));
  editor.Advance(3500);
  EXPECT_TRUE(shows("UPDATE"));
}

TEST_F(News, TheCardShowsTheNews) {
  server.Serve("/news.json", R"({"news": "First line\n\nSecond line"})");
  TestEditor editor(plugin);
  editor.Click(TestEditor::CentreOf(editor.Find(kTagNews)));
  const auto textsOnCard = [&] {
    const IRECT& r = plugin.editor->announcerOverlay->mRECT;
    return editor.TextsAt({r.CentreX() - 270, r.CentreY() - 200});
  };
  EXPECT_EQ(textsOnCard().back(), "Fetching news and updates from the server...");
  ASSERT_TRUE(WaitFor(editor, [] { return NewsClient::Get().LatestNews().loaded; }));
  EXPECT_EQ(textsOnCard().back(), "First line");
  editor.KeyDown(IKeyPress::kEscape);
  EXPECT_TRUE(plugin.editor->announcerOverlay->IsHidden());
}

TEST_F(News, OpenByThemselvesOnceADayAndOnlyWhenThereAreSome) {
  TestHost otherHost;
  Zarvine& other = otherHost.Make<Zarvine>();
  TestEditor editor(plugin), otherEditor(other);
  // As when a plug-in opens that was loaded before today's news were seen.
  const auto openToday = [](TestEditor& window, Zarvine& synth) {
    window.Advance(6000);
    synth.settings.lastLaunchDate = "";
    window.Close();
    window.Open();
    window.Advance(400);
  };
  const auto isOpen = [](const Zarvine& synth) {
    return !synth.editor->announcerOverlay->IsHidden();
  };
  openToday(editor, plugin);  // the server has none
  // Without waiting for the end of the request, the check below could pass before any answer had
  // come.
  ASSERT_TRUE(WaitFor(editor, [] { return !NewsClient::Get().IsFetchingNews(); }));
  EXPECT_FALSE(isOpen(plugin));

  server.Serve("/news.json", R"({"news": "A new version"})");
  openToday(editor, plugin);
  EXPECT_TRUE(WaitFor(editor, [&] { return isOpen(plugin); }));
  openToday(otherEditor, other);
  // Its own date was cleared too, but the first editor has already shown this news.
  EXPECT_FALSE(isOpen(other));
}

TEST_F(News, NoServerHarmsTheEditor) {
  const struct {
    std::string document;
    // In turn: a number in place of text, a stray byte in an unfinished document, a list in place
    // of an object, and a million open brackets, which end like a failed connection.
    const char* text;
  } cases[] = {{"{\"news\": 5}", "Failed to parse news data."},
               {"{\"news\": \"\xff", "Failed to parse news data."},
               {"[1]", "Invalid response format from news server."},
               {std::string(1'000'000, '['), "Could not connect to news server."}};
  TestEditor editor(plugin);
  for (const auto& c : cases) {
    LocalServer other;
    other.Serve("/news.json", c.document);
    ASSERT_TRUE(NewsClient::Get().StartNewsFetch({"localhost", other.Port()}));
    ASSERT_TRUE(WaitFor(editor, [] { return !NewsClient::Get().IsFetchingNews(); }));
    EXPECT_EQ(NewsClient::Get().LatestNews().text, c.text);
    editor.Advance(5000);
  }
  // One that never answers ends neither the editor nor the program late.
  server.Hang("/news.json");
  EXPECT_TRUE(NewsClient::Get().StartNewsFetch({"localhost", server.Port()}));
  // Refused because the first request is still waiting for its answer.
  EXPECT_FALSE(NewsClient::Get().StartNewsFetch({"localhost", server.Port()}));
  editor.Close();
}

TEST(NewsClient, KnowsWhichVersionIsNewer) {
  for (const char* newer : {"1.0.64", "1.1", "2"}) EXPECT_TRUE(IsNewerVersion(newer, "1.0.63"));
  // Parts compare as numbers: 1.0.9 is older than 1.0.63, though it sorts after it as text. Equal,
  // empty and unreadable versions aren't newer.
  for (const char* older : {"1.0.63", "1.0.9", "v2", ""}) {
    EXPECT_FALSE(IsNewerVersion(older, "1.0.63")) << older;
  }
}

}  // namespace
}  // namespace zarvine
