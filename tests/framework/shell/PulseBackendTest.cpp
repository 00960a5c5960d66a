#include <gtest/gtest.h>
#include <stdlib.h>

#include <atomic>
#include <cmath>
#include <filesystem>
#include <functional>

#include "framework/core/UiLoop.h"
#include "framework/os/Process.h"
#include "framework/shell/AudioBackend.h"
#include "support/ScratchFolder.h"

namespace iplug {
namespace {

bool Wait(const std::function<bool()>& until) {
  for (int i = 0; i < 1000 && !until(); ++i) {
    UiLoop::Get().Step(10'000'000);
  }
  return until();
}

// A server of its own with two outputs that look alike; one is as poor as a headset's.
TEST(PulseBackend, PlaysWhereTheUserWantsAndNoticesWhenTheServerGoes) {
  const ScratchFolder folder;
  const std::string socket = folder / "socket";
  for (const char* name : {"HOME", "XDG_RUNTIME_DIR"}) setenv(name, folder.Path().c_str(), 1);
  setenv("PULSE_SERVER", ("unix:" + socket).c_str(), 1);
  // On the session's D-Bus the name of such a server is taken.
  setenv("DBUS_SESSION_BUS_ADDRESS", "unix:path=/nowhere", 1);
  const std::unique_ptr<AudioBackend> audio = MakePulseBackend();
  EXPECT_TRUE(audio->Devices().empty()) << "there is no server yet";

  auto server = Process::Start(
      {"pulseaudio", "-n", "--daemonize=no", "--exit-idle-time=-1", "-L",
       "module-native-protocol-unix socket=" + socket, "-L",
       "module-null-sink sink_name=a rate=16000 channels=1", "-L", "module-null-sink sink_name=b"},
      [](int, const std::string&) {});
  if (!server) GTEST_SKIP() << "there is no PulseAudio server to start";
  ASSERT_TRUE(Wait([&] { return std::filesystem::exists(socket); }));
  std::vector<AudioDevice> outputs;
  ASSERT_TRUE(Wait([&] {
    outputs = audio->Devices();
    std::erase_if(outputs, [](const AudioDevice& device) { return device.outputs == 0; });
    return outputs.size() == 2;
  }));
  EXPECT_NE(outputs[0].name, outputs[1].name);
  EXPECT_NE(outputs[0].isDefaultOutput, outputs[1].isDefaultOutput);
  for (const AudioDevice& output : outputs) {
    EXPECT_EQ(output.outputs, 2);
    EXPECT_EQ(output.preferredRate, 44100);
  }

  std::atomic<int> blocks{0};
  std::atomic<double> latency{0};
  const AudioBackend::Side side{outputs[1].id, 2};
  int frames = 300;  // no power of two
  ASSERT_TRUE(audio->Open(&side, nullptr, SampleFormat::Float64, 48000, frames,
                          [&](void* output, const void*, int count) {
                            std::fill_n(static_cast<double*>(output), 2 * count, 0.1);
                            ++blocks;
                            latency = audio->Latency();
                          }));
  EXPECT_EQ(blocks, 0) << "before it starts";
  ASSERT_TRUE(audio->Start());
  EXPECT_TRUE(Wait([&] { return blocks > 20; }));
  EXPECT_TRUE(Wait([&] { return std::abs(latency - 2 * frames / 48000.0) < frames / 48000.0; }));
  EXPECT_TRUE(audio->IsRunning());
  EXPECT_EQ(audio->PlayingDevice(), outputs[1].name);

  // Who plays on the default goes along when the user makes it another one.
  const bool isFirst = outputs[0].isDefaultOutput;
  const AudioBackend::Side standard{outputs[isFirst ? 0 : 1].id, 2, true};
  ASSERT_TRUE(audio->Open(&standard, nullptr, SampleFormat::Float64, 48000, frames,
                          [&](void*, const void*, int) { ++blocks; }));
  ASSERT_TRUE(audio->Start());
  EXPECT_EQ(audio->PlayingDevice(), outputs[isFirst ? 0 : 1].name);
  EXPECT_EQ(std::system(isFirst ? "pactl set-default-sink b" : "pactl set-default-sink a"), 0);
  EXPECT_TRUE(Wait([&] { return audio->PlayingDevice() == outputs[isFirst ? 1 : 0].name; }));
  server.reset();
  EXPECT_TRUE(Wait([&] { return !audio->IsRunning(); }));
  audio->Close();
  EXPECT_FALSE(audio->IsOpen());
}

}  // namespace
}  // namespace iplug
