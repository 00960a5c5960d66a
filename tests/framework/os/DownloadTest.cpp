/*
 * Checks that a Download hands over the whole answer or nothing, within its limits of size and
 * time, and that WebAddress splits and follows addresses. Downloads report through a callback
 * while UiLoop is stepped, so Fetch runs the loop until the answer is there. The servers are local
 * ones.
 */
#include "framework/os/Download.h"

#include <gtest/gtest.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include <thread>

#include "framework/core/Clock.h"
#include "framework/core/UiLoop.h"
#include "framework/os/WebAddress.h"
#include "support/LocalServer.h"

using namespace iplug;

namespace {

// "" when it failed.
std::string Fetch(const std::string& url, const DownloadLimits& limits = {}) {
  // The callback writes to these by reference. They are declared before the download, so they
  // outlive it.
  bool done = false;
  std::string bytes;
  const Download download(url, limits, [&](bool complete, std::string got) {
    done = true;
    bytes = got;
    // A failure must bring no bytes. An empty answer that succeeded would fail here, so Fetch is
    // not for those.
    EXPECT_EQ(complete, !got.empty());
  });
  EXPECT_FALSE(done) << "never at once";
  // Times are in nanoseconds: at most 20 s, in steps of 10 ms.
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
  // One byte too many loses the whole answer; it is not cut to 999.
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
  // Both limits are 1 s. 15 s leaves room for a slow machine, yet is less than the 20 s after
  // which Fetch itself gives up.
  EXPECT_LT(Now() - start, 15'000'000'000);
  // The download is a temporary and is gone at the end of this statement. The steps below give a
  // late callback the chance to show itself.
  Download(server.Url("/never"), {}, [](bool, std::string) { FAIL() << "given up"; });
  for (int i = 0; i < 10; ++i) UiLoop::Get().Step(10'000'000);
}

// Whose line would fill the memory before it is over.
TEST(Download, GivesUpAServerThatNeverEndsItsHeader) {
  const int listener = socket(AF_INET, SOCK_STREAM, 0);
  sockaddr_in address{};
  address.sin_family = AF_INET;
  address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
  socklen_t size = sizeof address;
  ASSERT_EQ(bind(listener, reinterpret_cast<sockaddr*>(&address), size), 0);
  ASSERT_EQ(listen(listener, 1), 0);
  // Port 0 let the system choose; this asks which one it took.
  getsockname(listener, reinterpret_cast<sockaddr*>(&address), &size);
  size_t sent = 0;
  std::thread server([&] {
    const int client = accept(listener, nullptr, nullptr);
    const timeval second{1, 0};  // when nobody takes anything any more
    setsockopt(client, SOL_SOCKET, SO_SNDTIMEO, &second, sizeof second);
    const std::string start = "HTTP/1.1 200 OK\r\nX: ", more(1 << 16, 'x');
    send(client, start.data(), start.size(), MSG_NOSIGNAL);
    // An upper end for a client that takes everything, so that the thread can be joined in any
    // case.
    constexpr size_t kMost = size_t{1} << 30;
    for (ssize_t count = 1; count > 0 && sent < kMost; sent += size_t(std::max<ssize_t>(count, 0)))
      count = send(client, more.data(), more.size(), MSG_NOSIGNAL);
    close(client);
  });
  const std::string url = "http://127.0.0.1:" + std::to_string(ntohs(address.sin_port)) + "/";
  EXPECT_EQ(Fetch(url, {.bytes = 1 << 20}), "");
  server.join();
  close(listener);
  // Read only after the join, as the thread writes it. The bound is far above the limit of 1 MiB,
  // because the system's buffers also take bytes, but well below the 1 GiB on offer.
  EXPECT_LT(sent, size_t{256} << 20);
}

TEST(WebAddress, TakesApartWhatPeopleAndServersWrite) {
  struct Case {
    const char *text, *origin, *path;  // "": refused
  };
  // Schemes become lower case, missing ports are filled in and the part behind # is dropped. Line
  // breaks are escaped, or the rest of the path could become a header of its own.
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
  // Only the path counts for the folder: the slash in the query must not make it "/dir/page?x=/".
  EXPECT_EQ(page->Follow("other")->path, "/dir/other");
  EXPECT_EQ(page->Follow("//c.d/e")->Origin(), "https://c.d:443");
  EXPECT_FALSE(page->Follow("javascript:alert(1)"));
}
