#pragma once

#include <atomic>
#include <functional>
#include <system_error>
#include <thread>
#include <vector>

namespace iplug::igraphics {

// A few threads that share the jobs of one painting with the caller and sleep in between.
class PaintThreads {
 public:
  // The caller is one of them. Where the system refuses a thread, the others do its work.
  explicit PaintThreads(int threads) {
    try {
      for (int i = 1; i < threads; ++i) mThreads.emplace_back([this] { Serve(); });
    } catch (const std::system_error&) {
    }
  }
  ~PaintThreads() {
    mStop = true;
    Wake();
    for (std::thread& thread : mThreads) thread.join();
  }

  // Runs job(0) to job(count - 1) in any order, on all threads; returns when all are done.
  void Run(int count, std::function<void(int)> job) {
    mJob = std::move(job);
    mCount = count;
    mNext = 0;
    mBusy = int(mThreads.size());
    Wake();
    Work();
    for (int busy; (busy = mBusy.load()) > 0;) mBusy.wait(busy);
  }

 private:
  void Wake() {
    mRound.fetch_add(1);
    mRound.notify_all();
  }
  void Work() {
    for (int i; (i = mNext.fetch_add(1)) < mCount;) mJob(i);
  }
  void Serve() {
    for (int round = 0;;) {
      mRound.wait(round);
      ++round;  // a caller waits for everybody, so no round is ever missed
      if (mStop) return;
      Work();
      if (mBusy.fetch_sub(1) == 1) mBusy.notify_one();
    }
  }

  std::vector<std::thread> mThreads;
  std::function<void(int)> mJob;
  int mCount = 0;
  std::atomic<int> mRound{0}, mNext{0}, mBusy{0};
  std::atomic<bool> mStop{false};
};

}  // namespace iplug::igraphics
