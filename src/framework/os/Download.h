#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>

namespace iplug {

struct DownloadLimits {
  size_t bytes = 67'108'864;
  int connectSeconds = 10;
  int silenceSeconds = 20;  // without a byte
  int totalSeconds = 60;    // with all redirects
};

// Fetches a web address while the program goes on. UI thread; the transfer has a thread of its own,
// which ends before the module that this code is part of.
class Download {
 public:
  // Runs later in the UI loop and may delete the download. `complete` is false when anything went
  // wrong or passed its limit: then there are no bytes.
  using Done = std::function<void(bool complete, std::string bytes)>;
  // http and https, also after redirects; other addresses fail.
  Download(const std::string& url, const DownloadLimits& limits, Done done);
  ~Download();  // gives up; `done` doesn't run any more
  Download(const Download&) = delete;
  Download& operator=(const Download&) = delete;

 private:
  class Transfer;
  friend class DownloadThreads;
  void Poll();

  const std::shared_ptr<Transfer> mTransfer;
  const int64_t mDeadline;  // iplug::Now
  Done mDone;
  const int mTimer;
};

}  // namespace iplug
