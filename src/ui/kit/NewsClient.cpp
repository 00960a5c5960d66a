#include "ui/kit/NewsClient.h"

#include <array>
#include <cstdio>
#include <filesystem>
#include <nlohmann/json.hpp>

#include "framework/core/Clock.h"
#include "framework/core/UiLoop.h"
#include "framework/os/Files.h"

namespace zarvine {

namespace {

constexpr int64_t kSecond = 1'000'000'000;
constexpr int64_t kNewsPause = 5 * kSecond, kVersionPause = 4 * kSecond;
constexpr iplug::DownloadLimits kLimits{
    .bytes = 65536, .connectSeconds = 5, .silenceSeconds = 5, .totalSeconds = 15};

// A text of a document; none: the document has another form.
std::optional<std::string> FindText(const nlohmann::json& document, const std::string& key) {
  const auto found = document.find(key);
  if (found == document.end() || !found->is_string()) return std::nullopt;
  return found->get<std::string>();
}

// Major, minor, patch; none: it begins with no number.
std::optional<std::array<int, 3>> ParseVersion(const std::string& text) {
  std::array<int, 3> parts{};
  const int read = std::sscanf(text.c_str(), "%9d.%9d.%9d", &parts[0], &parts[1], &parts[2]);
  return read > 0 ? std::optional(parts) : std::nullopt;
}

void WriteStamp(const std::string& path) {
  std::error_code ignored;
  std::filesystem::create_directories(std::filesystem::path(path).parent_path(), ignored);
  iplug::WriteWholeFile(path, std::to_string(iplug::WallMicros() / 1'000'000));
}

}  // namespace

bool IsNewerVersion(const std::string& candidate, const std::string& current) {
  const auto theirs = ParseVersion(candidate), ours = ParseVersion(current);
  return theirs && ours && *theirs > *ours;
}

NewsClient& NewsClient::Get() {
  static NewsClient client;
  return client;
}

// The loop must outlive the downloads that this object may still hold when the module goes.
NewsClient::NewsClient() { iplug::UiLoop::Get(); }

bool NewsClient::StartNewsFetch(const NewsServer& server) {
  const int64_t now = iplug::Now();
  Question& question = mNewsQuestion;
  if (question.askedAt && now - *question.askedAt < kNewsPause) return false;
  question.askedAt = now;
  if (question.download) return false;
  Ask(question, server, "/news.json", &NewsClient::TakeNews);
  return true;
}

bool NewsClient::CheckForUpdates(const NewsServer& server, const Release& release) {
  const int64_t now = iplug::Now();
  Question& question = mVersionQuestion;
  if (question.askedAt && now - *question.askedAt <= kVersionPause) return false;
  question.askedAt = now;
  if (question.download) return false;
  mRelease = release;
  Ask(question, server, "/version.json", &NewsClient::TakeVersion);
  return true;
}

void NewsClient::Ask(Question& question, const NewsServer& server, const char* path,
                     Answer answer) {
  // Without a host this is no address, and the download fails like one without a connection.
  const std::string url =
      server.host.empty() ? "" : "http://" + server.host + ":" + std::to_string(server.port) + path;
  question.download = std::make_unique<iplug::Download>(
      url, kLimits, [this, &question, answer](bool complete, const std::string& document) {
        question.download.reset();
        (this->*answer)(complete ? document : "");
      });
}

void NewsClient::TakeNews(const std::string& document) {
  ++mNews.number;
  if (document.empty()) {
    mNews.text = "Could not connect to news server.";
    return;
  }
  const nlohmann::json root = nlohmann::json::parse(document, nullptr, false);
  const auto text = FindText(root, "news");
  if (text) {
    mNews.text = *text;
    mNews.loaded = true;
  } else if (root.is_discarded() || root.contains("news")) {
    mNews.text = "Failed to parse news data.";
  } else {
    mNews.text = "Invalid response format from news server.";
  }
}

void NewsClient::TakeVersion(const std::string& document) {
  const int number = mVersion.number + 1;
  const auto latest = FindText(nlohmann::json::parse(document, nullptr, false), mRelease.key);
  mVersion = {.known = latest.has_value(), .latest = latest.value_or(""), .number = number};
  if (!latest) return;
  mVersion.isNewer = IsNewerVersion(*latest, mRelease.version);
  WriteStamp(mRelease.stampFile);
}

}  // namespace zarvine
