#include <fcntl.h>
#include <gtest/gtest.h>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <functional>
#include <thread>

#include "framework/os/Files.h"
#include "framework/os/Folders.h"
#include "support/ScratchFolder.h"
#include "support/TestDisplay.h"

namespace {

using namespace std::chrono_literals;

// Starts the program itself, on a machine without audio devices. Its display is that of DISPLAY.
class Program {
 public:
  explicit Program(const ScratchFolder& folder) : mOutput(folder / "output") {
    mProcess = fork();
    if (mProcess != 0) return;
    setenv("ALSA_CONFIG_PATH", "/dev/null", 1);
    setenv("PULSE_SERVER", "unix:/nowhere", 1);
    setenv("JACK_NO_START_SERVER", "1", 1);
    setenv("XDG_DATA_HOME", (folder / "data").c_str(), 1);
    const int output = open(mOutput.c_str(), O_WRONLY | O_CREAT | O_TRUNC, 0600);
    dup2(output, STDOUT_FILENO);
    dup2(output, STDERR_FILENO);
    const std::string program = iplug::ModuleFolder() + "/../Zarvine";
    execl(program.c_str(), program.c_str(), nullptr);
    _exit(127);
  }
  ~Program() {
    if (mProcess > 0 && mStatus < 0) kill(mProcess, SIGKILL), waitpid(mProcess, nullptr, 0);
  }

  void Send(int signal) { kill(mProcess, signal); }
  std::string Output() const {
    std::string text;
    iplug::ReadWholeFile(mOutput, text);
    return text;
  }
  // What it ended with; -1 when it still runs after 20 s.
  int Status() {
    for (int i = 0; i < 2000 && mStatus < 0; ++i) {
      int status = 0;
      if (waitpid(mProcess, &status, WNOHANG) == mProcess) {
        mStatus = WIFEXITED(status) ? WEXITSTATUS(status) : 128 + WTERMSIG(status);
      } else {
        std::this_thread::sleep_for(10ms);
      }
    }
    return mStatus;
  }

 private:
  const std::string mOutput;
  pid_t mProcess = 0;
  int mStatus = -1;
};

bool Wait(const std::function<bool()>& until) {
  for (int i = 0; i < 2000 && !until(); ++i) std::this_thread::sleep_for(10ms);
  return until();
}

TEST(Program, RunsWithoutDevicesUntilItIsToldToEnd) {
  unsetenv("DISPLAY");
  const ScratchFolder folder, otherFolder;
  const std::string told =
      "There is no display: Zarvine runs without its window.\n"
      "No audio device could be started: Zarvine runs silently.\n";
  Program first(folder);
  EXPECT_TRUE(Wait([&] { return first.Output() == told; })) << first.Output();

  std::filesystem::create_symlink(folder / "data", otherFolder / "data");
  Program second(otherFolder);  // the same files
  EXPECT_EQ(second.Status(), 0);
  EXPECT_EQ(second.Output(), "");

  first.Send(SIGTERM);
  EXPECT_EQ(first.Status(), 0);
  EXPECT_EQ(first.Output(), told);
}

TEST(Program, ShowsOneWindowAndAsksForTheAudioSettings) {
  TestDisplay display;
  const ScratchFolder folder;
  Program first(folder);
  ASSERT_TRUE(Wait([&] { return display.FindWindow("Zarvine") != 0; }));
  const uint32_t window = display.FindWindow("Zarvine");
  // Nothing plays, and nobody has chosen a device yet.
  ASSERT_TRUE(Wait([&] { return display.FindWindow("Preferences") != 0; }));
  EXPECT_TRUE(Wait([&] { return display.TopWindow() == display.FindWindow("Preferences"); }));
  EXPECT_EQ(first.Output(), "No audio device could be started: Zarvine runs silently.\n");

  Program second(folder);
  EXPECT_EQ(second.Status(), 0);
  EXPECT_EQ(display.TopWindow(), window);

  display.AskToClose(display.FindWindow("Preferences"));
  EXPECT_TRUE(Wait([&] { return display.FindWindow("Preferences") == 0; }));
  display.AskToClose(window);
  EXPECT_EQ(first.Status(), 0);
}

}  // namespace
