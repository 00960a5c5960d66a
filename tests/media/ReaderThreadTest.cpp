/*
 * Checks which result a ReaderThread hands over when wishes follow each other faster than they are
 * fulfilled. A new Ask raises the stop flag of the running function, which has to watch it, and
 * TakeResult gives the newest result once. A function that ends after its stop is waited for, and
 * one that doesn't is left behind so that the next can run.
 */
#include "media/ReaderThread.h"

#include <gtest/gtest.h>

#include <string>
#include <thread>

namespace zarvine {
namespace {

using Reader = ReaderThread<std::string>;

std::string Await(Reader& reader) {
  std::optional<std::string> result;
  while (!(result = reader.TakeResult())) std::this_thread::yield();
  return *result;
}

TEST(ReaderThread, OnlyTheNewestWishCounts) {
  Reader reader;
  std::atomic<int> begun{0};
  const auto untilStopped = [&](const std::atomic<bool>& stop) {
    ++begun;
    while (!stop) std::this_thread::yield();
    return "old";
  };
  reader.Ask(untilStopped);
  while (begun == 0) std::this_thread::yield();
  reader.Ask(untilStopped);
  reader.Ask([](const std::atomic<bool>&) { return "new"; });
  EXPECT_EQ(Await(reader), "new");
  EXPECT_FALSE(reader.TakeResult());
  // The second wish may be replaced before it begins, so one or two are right.
  EXPECT_LE(begun, 2);
  EXPECT_FALSE(iplug::BackgroundWork::IsUnderWay());
}

TEST(ReaderThread, WhatEndsIsWaitedFor) {
  Reader reader;
  std::atomic<bool> isUnderWay{false}, wereTwo{false};
  reader.Ask(
      [&](const std::atomic<bool>& stop) {
        isUnderWay = true;
        while (!stop) std::this_thread::yield();
        // The flag stays up long after the stop, so a successor that starts too early sees it.
        std::this_thread::sleep_for(std::chrono::milliseconds(2200));  // frees its memory
        isUnderWay = false;
        return "old";
      },
      std::chrono::seconds(60));
  while (!isUnderWay) std::this_thread::yield();
  reader.Ask([&](const std::atomic<bool>&) {
    wereTwo = isUnderWay.load();
    return "new";
  });
  EXPECT_EQ(Await(reader), "new");
  EXPECT_FALSE(wereTwo);
}

TEST(ReaderThread, WhatTakesForEverKeepsWhatItUsesAndNobodyElse) {
  struct Shared {
    std::atomic<bool> hasBegun{false}, mayEnd{false};
  };
  // Captured by value: the function outlives the reader and needs its own share.
  const auto shared = std::make_shared<Shared>();
  {
    Reader reader;
    reader.Ask([shared](const std::atomic<bool>&) {
      shared->hasBegun = true;
      while (!shared->mayEnd) std::this_thread::yield();
      return "late";
    });
    while (!shared->hasBegun) std::this_thread::yield();
    reader.Ask([](const std::atomic<bool>&) { return "next"; });
    EXPECT_EQ(Await(reader), "next");
  }
  EXPECT_FALSE(iplug::BackgroundWork::IsUnderWay()) << "nobody waits for it";
  EXPECT_GT(shared.use_count(), 1);
  shared->mayEnd = true;
  while (shared.use_count() > 1) std::this_thread::yield();
}

}  // namespace
}  // namespace zarvine
