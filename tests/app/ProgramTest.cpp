#include <fcntl.h>
#include <gtest/gtest.h>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <cmath>
#include <cstring>
#include <functional>
#include <thread>

#include "framework/os/Files.h"
#include "framework/os/Folders.h"
#include "framework/os/Process.h"
#include "support/ScratchFolder.h"
#include "support/TestDisplay.h"

namespace {

using namespace std::chrono_literals;

using Variables = std::vector<std::pair<std::string, std::string>>;

// A process with some environment variables of its own. Killed at the end when it still runs.
class Process {
 public:
  Process(std::vector<std::string> command, const Variables& variables, std::string output)
      : mOutput(std::move(output)) {
    mProcess = fork();
    if (mProcess != 0) return;
    for (const auto& [name, value] : variables) setenv(name.c_str(), value.c_str(), 1);
    const int file = open(mOutput.c_str(), O_WRONLY | O_CREAT | O_TRUNC, 0600);
    dup2(file, STDOUT_FILENO);
    dup2(file, STDERR_FILENO);
    std::vector<char*> arguments;
    for (std::string& argument : command) arguments.push_back(argument.data());
    arguments.push_back(nullptr);
    execvp(arguments[0], arguments.data());
    _exit(127);
  }
  ~Process() {
    if (mProcess > 0 && mStatus < 0) kill(mProcess, SIGKILL), waitpid(mProcess, nullptr, 0);
  }
  Process(const Process&) = delete;
  Process& operator=(const Process&) = delete;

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

// The program itself. Its only audio device can be a PulseAudio server. Its display is that of
// DISPLAY.
class Program : public Process {
 public:
  explicit Program(const ScratchFolder& folder, const std::string& soundServer = "/nowhere")
      : Process({iplug::ModuleFolder() + "/../Zarvine"},
                {{"ALSA_CONFIG_PATH", "/dev/null"},
                 {"PULSE_SERVER", "unix:" + soundServer},
                 {"JACK_NO_START_SERVER", "1"},
                 {"HOME", folder.Path()},
                 {"XDG_DATA_HOME", folder / "data"}},
                folder / "output") {}
};

bool Wait(const std::function<bool()>& until) {
  for (int i = 0; i < 2000 && !until(); ++i) std::this_thread::sleep_for(10ms);
  return until();
}

TEST(Program, RunsWithoutDevicesUntilItIsToldToEnd) {
  unsetenv("DISPLAY");
  unsetenv("WAYLAND_DISPLAY");
  const ScratchFolder folder, otherFolder;
  const std::string told =
      "There is no display: Zarvine runs without its window.\n"
      "No audio device could be started: Zarvine runs silently.\n";
  Program first(folder);
  EXPECT_TRUE(Wait([&] { return first.Output() == told; })) << first.Output();

  std::filesystem::create_symlink(folder / "data", otherFolder / "data");
  Program second(otherFolder);  // the same files
  EXPECT_EQ(second.Status(), 0);
  EXPECT_TRUE(second.Output().starts_with("Zarvine runs already, without a window (process "));

  first.Send(SIGTERM);
  EXPECT_EQ(first.Status(), 0);
  EXPECT_EQ(first.Output(), told);
}

TEST(Program, NamesWhatADesktopWithoutX11Lacks) {
  unsetenv("DISPLAY");
  setenv("WAYLAND_DISPLAY", "wayland-0", 1);
  const ScratchFolder folder;
  Program program(folder);
  EXPECT_EQ(program.Status(), 1);
  EXPECT_NE(program.Output().find("the package xwayland"), std::string::npos) << program.Output();
}

TEST(Program, ShowsOneWindowAndAsksForTheAudioSettings) {
  TestDisplay display;
  const ScratchFolder folder;
  Program first(folder);
  ASSERT_TRUE(Wait([&] { return display.FindWindow("Zarvine") != 0; }));
  const uint32_t window = display.FindWindow("Zarvine");
  const std::string told = "No audio device could be started: Zarvine runs silently.\n";
  EXPECT_TRUE(Wait([&] { return first.Output() == told; })) << first.Output();
  // Nobody has chosen a device yet: a box says what is wrong, and then the program asks.
  display.TakeFocus(window);
  display.KeyDown(TestDisplay::kKeyEnter);
  display.KeyUp(TestDisplay::kKeyEnter);
  ASSERT_TRUE(Wait([&] { return display.FindWindow("Preferences") != 0; }));
  EXPECT_TRUE(Wait([&] { return display.TopWindow() == display.FindWindow("Preferences"); }));
  // The desktop finds the program's entry and icon by that.
  EXPECT_EQ(display.ClassOf(window), "Zarvine");
  EXPECT_EQ(display.ClassOf(display.FindWindow("Preferences")), "Zarvine");

  Program second(folder);
  EXPECT_EQ(second.Status(), 0);
  EXPECT_EQ(display.TopWindow(), window);
  EXPECT_TRUE(second.Output().starts_with("Zarvine runs already. ")) << second.Output();

  // Some window managers list no windows, and put them into frames.
  display.PutInto(display.MakeWindow(0, 0, 1000, 800), window);
  Program third(folder);
  EXPECT_EQ(third.Status(), 0);
  EXPECT_EQ(third.Output(), second.Output());

  display.AskToClose(display.FindWindow("Preferences"));
  EXPECT_TRUE(Wait([&] { return display.FindWindow("Preferences") == 0; }));
  display.AskToClose(window);
  EXPECT_EQ(first.Status(), 0);
}

// As docks do after a double click.
TEST(Program, StartedTwiceAtOnceShowsTheOneWindow) {
  TestDisplay display;
  const ScratchFolder folder, otherFolder;
  std::filesystem::create_symlink(folder / "data", otherFolder / "data");
  Program first(folder);
  // Its window comes a good while later.
  ASSERT_TRUE(Wait([&] { return std::filesystem::exists(folder / "data/Zarvine/lock"); }));
  Program second(otherFolder);
  EXPECT_EQ(second.Status(), 0);
  EXPECT_TRUE(second.Output().starts_with("Zarvine runs already. ")) << second.Output();
  first.Send(SIGTERM);
  EXPECT_EQ(first.Status(), 0);
}

// How much of two seconds of a held key a sound server hears as silence, 0..1.
double SilentShare() {
  TestDisplay display;
  const ScratchFolder folder;
  const std::string socket = folder / "socket", recording = folder / "recording";
  // On the session's D-Bus the name of such a server is taken.
  const Variables variables = {{"XDG_RUNTIME_DIR", folder.Path()},
                               {"DBUS_SESSION_BUS_ADDRESS", "unix:path=/nowhere"},
                               {"HOME", folder.Path()},
                               {"PULSE_SERVER", "unix:" + socket}};
  const Process server({"pulseaudio", "-n", "--daemonize=no", "--exit-idle-time=-1", "-L",
                        "module-native-protocol-unix socket=" + socket, "-L", "module-null-sink"},
                       variables, folder / "server");
  if (!Wait([&] { return std::filesystem::exists(socket); })) return 1;
  const Process recorder({"parec", "--raw", "--device=null.monitor", "--format=float32le",
                          "--rate=48000", "--channels=1", "--latency-msec=50"},
                         variables, recording);

  // Large buffers: how fast this machine is doesn't matter here.
  std::filesystem::create_directories(folder / "data/Zarvine");
  iplug::WriteWholeFile(folder / "data/Zarvine/shell.ini", "bufferSize=2048\n");
  const Program program(folder, socket);
  if (!Wait([&] { return display.FindWindow("Zarvine") != 0; })) return 1;
  display.TakeFocus(display.FindWindow("Zarvine"));
  display.KeyDown(TestDisplay::kKeyA);

  constexpr size_t kSettled = 24000, kFrames = 96000;
  std::vector<float> sound;
  const auto hasEnough = [&] {
    std::string bytes;
    iplug::ReadWholeFile(recording, bytes);
    sound.resize(bytes.size() / sizeof(float));
    std::memcpy(sound.data(), bytes.data(), sound.size() * sizeof(float));
    const auto start = std::find_if(sound.begin(), sound.end(), [](float x) { return x != 0; });
    sound.erase(sound.begin(), start);
    return sound.size() >= kSettled + kFrames;
  };
  if (!Wait(hasEnough)) return 1;
  // A sine crosses zero, but it doesn't stay there.
  int silent = 0;
  for (size_t i = kSettled; i < kSettled + kFrames; ++i) {
    silent += std::abs(sound[i]) < 1e-6f && std::abs(sound[i - 1]) < 1e-6f;
  }
  return double(silent) / kFrames;
}

TEST(Program, PlaysThroughASoundServer) {
  if (iplug::FindProgram("pulseaudio").empty()) GTEST_SKIP() << "PipeWire has its place";
  // A busy machine may miss a buffer or two (2 % each); a shell at fault chops all the time.
  double silent = 1;
  for (int i = 0; i < 3 && silent > 0.1; ++i) silent = SilentShare();
  EXPECT_LE(silent, 0.1);
}

}  // namespace
