#include "framework/os/Download.h"

#include <gtest/gtest.h>

#include "framework/core/Clock.h"
#include "framework/core/UiLoop.h"
#include "framework/os/WebAddress.h"
#include "support/LocalServer.h"

using namespace iplug;

namespace {

// "" when it failed.
std::string Fetch(const std::string& url, const DownloadLimits& limits = {}) {
  bool done = false;
  std::string bytes;
  const Download download(url, limits, [&](bool complete, std::string got) {
    done = true;
    bytes = got;
    EXPECT_EQ(complete, !got.empty());
  });
  EXPECT_FALSE(done) << "never at once";
  const int64_t end = Now() + 20'000'000'000;
  while (!done && Now() < end) UiLoop::Get().Step(10'000'000);
  EXPECT_TRUE(done) << url;
  return bytes;
}

}  // namespace

TEST(Download, BringsWhatTheAddressLeadsToWithinItsLimits) {
  LocalServer server;
  server.Serve("/picture", std::string(1000, 'x'));
  EXPECT_EQ(Fetch(server.Url("/picture")), std::string(1000, 'x'));
  EXPECT_EQ(Fetch(server.Url("/moved/once")).size(), 1000u);
  EXPECT_EQ(Fetch(server.Url("/picture"), {.bytes = 1000}).size(), 1000u);
  EXPECT_EQ(Fetch(server.Url("/picture"), {.bytes = 999}), "");
  for (const char* path : {"/nothing", "/moved/away", "/moved/around"}) {
    EXPECT_EQ(Fetch(server.Url(path)), "") << path;
  }
  EXPECT_EQ(Fetch("file:///etc/passwd"), "");
  EXPECT_EQ(Fetch("http://localhost:1/"), "") << "nobody listens there";
}

TEST(Download, EndsInTimeWhenNobodyAnswers) {
  const LocalServer server;
  const int64_t start = Now();
  EXPECT_EQ(Fetch(server.Url("/never"), {.totalSeconds = 1}), "");
  EXPECT_EQ(Fetch(server.Url("/never"), {.silenceSeconds = 1}), "");
  EXPECT_LT(Now() - start, 15'000'000'000);
  Download(server.Url("/never"), {}, [](bool, std::string) { FAIL() << "given up"; });
  for (int i = 0; i < 10; ++i) UiLoop::Get().Step(10'000'000);
}

TEST(WebAddress, TakesApartWhatPeopleAndServersWrite) {
  struct Case {
    const char *text, *origin, *path;  // "": refused
  };
  for (const Case& c :
       {Case{"http://example.org", "http://example.org:80", "/"},
        Case{"HTTPS://a.b:8443/x y?q=1+2#part", "https://a.b:8443", "/x%20y?q=1+2"},
        Case{"http://[::1]:81/a", "http://[::1]:81", "/a"},
        Case{"http://a.b/x\r\nHost: c", "http://a.b:80", "/x%0D%0AHost:%20c"},
        Case{"http://user@a.b/", "", ""}, Case{"ftp://a.b/", "", ""},
        Case{"http://a.b:99999/", "", ""}, Case{"http:///x", "", ""}, Case{"a.b/x", "", ""}}) {
    const auto address = WebAddress::Parse(c.text);
    EXPECT_EQ(address ? address->Origin() : "", c.origin) << c.text;
    if (address) {
      EXPECT_EQ(address->path, c.path);
    }
  }
  const auto page = WebAddress::Parse("https://a.b/dir/page?x=/y");
  EXPECT_EQ(page->Follow("other")->path, "/dir/other");
  EXPECT_EQ(page->Follow("//c.d/e")->Origin(), "https://c.d:443");
  EXPECT_FALSE(page->Follow("javascript:alert(1)"));
}
