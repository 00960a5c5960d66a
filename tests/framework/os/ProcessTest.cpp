#include "framework/os/Process.h"

#include <gtest/gtest.h>
#include <signal.h>

#include <filesystem>
#include <fstream>

#include "framework/core/Clock.h"
#include "framework/core/UiLoop.h"
#include "framework/os/Desktop.h"
#include "framework/os/Files.h"
#include "support/ScratchFolder.h"

using namespace iplug;

namespace {

// Runs the loop until the condition holds, at most for some seconds.
bool WaitFor(const std::function<bool()>& condition) {
  const int64_t end = Now() + 10'000'000'000;
  while (!condition() && Now() < end) UiLoop::Get().Step(10'000'000);
  return condition();
}

void WriteScript(const std::string& path, const std::string& text) {
  std::ofstream(path) << "#!/bin/sh\n" << text;
  std::filesystem::permissions(path, std::filesystem::perms::owner_all);
}

}  // namespace

TEST(Process, HandsOverArgumentsUnchangedAndTellsOutputAndStatus) {
  std::string output;
  int status = -5;
  const auto done = [&](int s, const std::string& text) {
    status = s;
    output = text;
  };
  const auto process =
      Process::Start({"sh", "-c", "printf '%s|' \"$@\"; exit 3", "x", "a b", "$(id)", "'\""}, done);
  ASSERT_TRUE(process);
  EXPECT_EQ(status, -5) << "never at once";
  ASSERT_TRUE(WaitFor([&] { return status != -5; }));
  EXPECT_EQ(output, "a b|$(id)|'\"|");
  EXPECT_EQ(status, 3);
  EXPECT_FALSE(Process::Start({"/no/such/program"}, done));
}

TEST(Process, EndsWithItsObject) {
  const ScratchFolder folder;
  const std::string idFile = folder / "id";
  bool answered = false;
  auto process = Process::Start({"sh", "-c", "echo $$ > \"$1\"; exec sleep 60", "x", idFile},
                                [&](int, const std::string&) { answered = true; });
  std::string id;
  ASSERT_TRUE(WaitFor([&] { return ReadWholeFile(idFile, id) && id.ends_with('\n'); }));
  process.reset();
  EXPECT_TRUE(WaitFor([&] { return kill(std::stoi(id), 0) != 0; })) << "still there, or a zombie";
  EXPECT_FALSE(answered);
}

TEST(Desktop, AsksTheInstalledDialogProgram) {
  const ScratchFolder folder;
  const std::string path = getenv("PATH");
  WriteScript(folder / "zenity",
              "for a; do echo \"$a\" >> " + (folder / "call") + "; done\necho '/music/a b.wav'\n");
  setenv("PATH", (folder.Path() + ":" + path).c_str(), 1);
  std::string chosen;
  const auto dialog = Desktop::Get().Ask({.kind = PathQuestion::Kind::SaveFile,
                                          .title = "Save As",
                                          .owner = 77,
                                          .name = "--take.wav",
                                          .folder = "/music",
                                          .extensions = {"wav"}},
                                         [&](const std::string& answer) { chosen = answer; });
  ASSERT_TRUE(dialog);
  ASSERT_TRUE(WaitFor([&] { return !chosen.empty(); }));
  setenv("PATH", path.c_str(), 1);
  EXPECT_EQ(chosen, "/music/a b.wav");
  std::string call;
  ReadWholeFile(folder / "call", call);
  EXPECT_EQ(call,
            "--file-selection\n--title=Save "
            "As\n--attach=77\n--modal\n--save\n--filename=/music/--take.wav\n--file-filter=WAV | "
            "*.wav *.WAV\n");
}
