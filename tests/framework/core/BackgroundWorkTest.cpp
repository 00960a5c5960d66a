/*
 * Checks which background work still gets done when a process calls std::exit at once: EXPECT_EXIT
 * runs that in a child process, and the test then looks for the file the work leaves behind.
 */
#include "framework/core/BackgroundWork.h"

#include <gtest/gtest.h>

#include <chrono>
#include <cstdlib>
#include <thread>

#include "framework/os/Files.h"
#include "support/ScratchFolder.h"

namespace iplug {
namespace {

TEST(BackgroundWork, IsFinishedBeforeTheProcessEnds) {
  const ScratchFolder folder;
  const auto endAtOnce = [&] {
    FinishBeforeExit([&] {
      std::this_thread::sleep_for(std::chrono::milliseconds(50));
      WriteWholeFile(folder / "film", "whole");
    });
    std::exit(0);
  };
  EXPECT_EXIT(endAtOnce(), testing::ExitedWithCode(0), "");
  EXPECT_TRUE(IsFile(folder / "film"));
}

TEST(BackgroundWork, TheProcessEndsWithoutWhatTakesForEver) {
  const ScratchFolder folder;
  const auto endAtOnce = [&] {
    // Would hold the exit back for an hour if it were waited for, while the short work after it
    // must still get finished.
    RunUnattended([] { std::this_thread::sleep_for(std::chrono::hours(1)); });
    RunUnattended([&] {
      std::this_thread::sleep_for(std::chrono::milliseconds(50));
      WriteWholeFile(folder / "file", "whole", Links::kFollowed, Flush::kLater);  // disks are slow
    });
    std::exit(0);
  };
  EXPECT_EXIT(endAtOnce(), testing::ExitedWithCode(0), "");
  EXPECT_TRUE(IsFile(folder / "file"));
}

}  // namespace
}  // namespace iplug
