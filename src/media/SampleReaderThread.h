#pragma once

#include <atomic>
#include <condition_variable>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <thread>

#include "framework/core/BackgroundWork.h"
#include "media/OscillatorMedia.h"

namespace zarvine {

// Reads samples while the user goes on looking for one. Only the newest wish counts: it ends the
// work on older ones.
class SampleReaderThread {
 public:
  // Runs on the thread, and should return soon once `stop` is true.
  using Read = std::function<LoadedSample(const std::string& path, const std::atomic<bool>& stop)>;

  explicit SampleReaderThread(Read read) : mRead(std::move(read)) {}
  ~SampleReaderThread();

  // All from one thread.
  void Ask(const std::string& path);
  void Forget();                             // nothing is wanted any more
  std::optional<LoadedSample> TakeResult();  // once, when it is there

 private:
  void Run();

  const Read mRead;
  std::mutex mMutex;
  std::condition_variable mWake;
  struct Wish {
    std::string path;
    std::unique_ptr<iplug::BackgroundWork> work;
  };
  std::optional<Wish> mWanted;  // until the thread begins with it
  std::optional<LoadedSample> mResult;
  std::atomic<bool> mStop{false};  // the present work isn't wanted any more
  bool mEnds = false;
  std::thread mThread;  // from the first wish on
};

}  // namespace zarvine
