#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <utility>

#include "framework/os/Download.h"

namespace zarvine {

// Where the maker tells news and new versions. Without a host there is no such place.
struct NewsServer {
  std::string host;
  int port = 80;
};

// An edition of the instrument, as it asks for newer ones.
struct Release {
  std::string version;    // such as "1.0.63"
  std::string key;        // under which the server tells the latest one
  std::string stampFile;  // gets the time of the last answer
};

bool IsNewerVersion(const std::string& candidate, const std::string& current);

// Asks the maker's server, one question of a kind at a time and not too often. All editors of a
// module share the answers; they see by the numbers that new ones came. UI thread.
class NewsClient {
 public:
  static NewsClient& Get();

  // Both are false when nothing is asked now: it was asked a moment ago, or the answer is due.
  bool StartNewsFetch(const NewsServer& server);
  bool CheckForUpdates(const NewsServer& server, const Release& release);

  struct News {
    std::string text;     // or why there are none; "" before the first answer
    bool loaded = false;  // there was an answer once
    int number = 0;
  };
  const News& LatestNews() const { return mNews; }
  bool IsFetchingNews() const { return mNewsQuestion.download != nullptr; }
  // Once a day one editor of the module shows them by itself: the first that asks when there are
  // some.
  bool TakeTurn(const std::string& day) {
    return mNews.loaded && std::exchange(mShownOn, day) != day;
  }

  struct Version {
    bool known = false, isNewer = false;
    std::string latest;
    int number = 0;
  };
  const Version& LatestVersion() const { return mVersion; }

 private:
  struct Question {
    std::optional<int64_t> askedAt;  // iplug::Now
    std::unique_ptr<iplug::Download> download;
  };
  using Answer = void (NewsClient::*)(const std::string& document);

  NewsClient();
  void Ask(Question& question, const NewsServer& server, const char* path, Answer answer);
  void TakeNews(const std::string& document);
  void TakeVersion(const std::string& document);

  Question mNewsQuestion, mVersionQuestion;
  Release mRelease;  // that was asked for
  News mNews;
  std::string mShownOn;
  Version mVersion;
};

}  // namespace zarvine
