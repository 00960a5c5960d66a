#include <fcntl.h>
#include <gtest/gtest.h>
#include <jack/jack.h>
#include <signal.h>
#include <stdlib.h>
#include <sys/file.h>
#include <unistd.h>

#include <atomic>
#include <chrono>
#include <filesystem>
#include <fstream>
#include <functional>
#include <iterator>
#include <thread>

#include "framework/core/Clock.h"
#include "framework/core/UiLoop.h"
#include "framework/os/Process.h"
#include "framework/shell/AudioBackend.h"

namespace iplug {
namespace {

bool Wait(const std::function<bool()>& until) {
  for (int i = 0; i < 1000; ++i) {
    if (until()) return true;
    UiLoop::Get().Step(10'000'000);
  }
  return false;
}

// Another program with one port of each kind, which the tests also use to look around.
class Player {
 public:
  explicit Player(const char* name)
      : jack(jack_client_open(name, JackNoStartServer, nullptr)),
        mOut(Add("out", JackPortIsOutput)),
        mIn(Add("in", JackPortIsInput)) {
    jack_set_process_callback(jack, OnBlock, this);
    jack_activate(jack);
  }
  ~Player() { jack_client_close(jack); }

  bool Connects(const std::string& from, const std::string& to) const {
    const char** partners = jack_port_get_all_connections(jack, Port(from));
    bool found = false;
    for (const char** partner = partners; partner && *partner; ++partner) found |= to == *partner;
    if (partners) jack_free(partners);
    return found;
  }
  jack_port_t* Port(const std::string& name) const { return jack_port_by_name(jack, name.c_str()); }

  jack_client_t* const jack;
  std::atomic<float> heard{0};

 private:
  jack_port_t* Add(const char* name, unsigned long flags) {
    return jack_port_register(jack, name, JACK_DEFAULT_AUDIO_TYPE, flags, 0);
  }
  static int OnBlock(jack_nframes_t frames, void* self) {
    auto& player = *static_cast<Player*>(self);
    std::fill_n(static_cast<float*>(jack_port_get_buffer(player.mOut, frames)), frames, 0.25f);
    player.heard = static_cast<float*>(jack_port_get_buffer(player.mIn, frames))[frames - 1];
    return 0;
  }
  jack_port_t *mOut, *mIn;
};

class JackBackendTest : public testing::Test {
 protected:
  void SetUp() override {
    // One name for each user, used in turn: servers that ended badly are forgotten only when theirs
    // comes again.
    const std::string name = "zarvine-test-" + std::to_string(getuid());
    mTurn = open((std::filesystem::temp_directory_path() / name).c_str(),
                 O_CREAT | O_RDWR | O_CLOEXEC, 0600);
    ASSERT_EQ(flock(mTurn, LOCK_EX), 0);
    setenv("JACK_DEFAULT_SERVER", name.c_str(), 1);
    EXPECT_TRUE(audio->Devices().empty()) << "there is no server yet";
    if (!StartServer()) GTEST_SKIP() << "there is no JACK server to start";
    ASSERT_TRUE(Wait([this] { return Play(); }));
  }
  void TearDown() override {
    audio->Close();
    mServer.reset();
    Wait([this] { return audio->Devices().empty(); });
    close(mTurn);
  }
  bool StartServer() {
    mHasEnded = false;
    mServer = Process::Start({"jackd", "-r", "-d", "dummy", "-r", "48000", "-p", "256"},
                             [this](int, const std::string&) { mHasEnded = true; });
    return mServer != nullptr;
  }
  // Gives 0.5. A server may still be starting, and can't while the one before it ends.
  bool Play() {
    if (mHasEnded) StartServer();
    const std::vector<AudioDevice> devices = audio->Devices();
    if (devices.empty()) return false;
    const AudioBackend::Side side{devices[0].id, 2};
    const auto render = [this](void* output, const void*, int frames) {
      std::fill_n(static_cast<double*>(output), 2 * frames, 0.5);
      block = frames;
      latency = audio->Latency();
    };
    int frames = 1000;
    return audio->Open(&side, nullptr, SampleFormat::Float64, 48000, frames, render) &&
           frames == 256 && audio->Start();
  }

  std::atomic<int> block{0};
  std::atomic<double> latency{0};  // seconds
  std::unique_ptr<AudioBackend> audio = MakeJackBackend();
  std::unique_ptr<Process> mServer;
  int mTurn = -1;
  bool mHasEnded = false;
};

TEST_F(JackBackendTest, PlaysBesideOthersThroughTheDeviceAndWhereverTheUserConnectsIt) {
  const std::vector<AudioDevice> devices = audio->Devices();
  ASSERT_EQ(devices.size(), 1u);
  EXPECT_EQ(devices[0].name, "system");
  EXPECT_EQ(devices[0].outputs, 2);
  EXPECT_EQ(devices[0].bufferFrames, 256);
  Player first("Another");
  EXPECT_TRUE(first.Connects("Zarvine:output_1", "system:playback_1"));
  EXPECT_TRUE(first.Connects("Zarvine:output_2", "system:playback_2"));
  EXPECT_TRUE(Wait([&] { return block == 256 && latency == 2 * 256 / 48000.0; }));

  jack_connect(first.jack, "Zarvine:output_1", "Another:in");
  jack_disconnect(first.jack, "Zarvine:output_1", "system:playback_1");
  EXPECT_TRUE(Wait([&] { return first.heard == 0.5f; }));
  jack_set_buffer_size(first.jack, 1024);
  EXPECT_TRUE(Wait([&] { return block == 1024; }));
  EXPECT_TRUE(audio->IsRunning());
  const int64_t end = Now() + 2'000'000'000;
  Wait([&] { return Now() > end; });
  EXPECT_TRUE(first.Connects("Zarvine:output_1", "Another:in"));
  EXPECT_FALSE(first.Connects("Zarvine:output_1", "system:playback_1"));
  EXPECT_EQ(audio->PlayingDevice(), "Another");
}

TEST_F(JackBackendTest, OutlivesTheServerAndConnectsAgain) {
  {
    Player rack("Rack");
    jack_connect(rack.jack, "Zarvine:output_2", "Rack:in");
    EXPECT_TRUE(Wait([&] { return rack.heard == 0.5f; }));
    const int64_t end = Now() + 1'000'000'000;
    Wait([&] { return Now() > end; });
  }
  {  // what comes back is connected again
    Player rack("Rack");
    EXPECT_TRUE(Wait([&] { return rack.heard == 0.5f; }));
  }
  mServer.reset();
  EXPECT_TRUE(Wait([&] { return !audio->IsRunning(); }));
  StartServer();
  ASSERT_TRUE(Wait([this] { return Play(); }));
  Player last("Last");
  EXPECT_TRUE(last.Connects("Zarvine:output_1", "system:playback_1"));
  EXPECT_TRUE(last.Connects("Zarvine:output_2", "system:playback_2"));
}

TEST_F(JackBackendTest, LeavesAServerThatHangsAndPlaysOnceItGoesOn) {
  std::ifstream children("/proc/thread-self/children");
  const std::vector<pid_t> processes(std::istream_iterator<pid_t>(children), {});
  if (processes.empty()) GTEST_SKIP() << "the system doesn't tell the server's process";
  const pid_t server = processes.back();
  const auto looksQuickly = [](AudioBackend& backend) {
    const int64_t begin = Now();
    backend.Close();
    for (int i = 0; i < 5; ++i) EXPECT_TRUE(backend.Devices().empty());
    return Now() - begin < 2'500'000'000;
  };

  kill(server, SIGSTOP);
  EXPECT_TRUE(Wait([&] { return !audio->IsRunning(); }));
  EXPECT_TRUE(looksQuickly(*audio));
  kill(server, SIGCONT);
  EXPECT_TRUE(Wait([this] { return Play(); }));

  audio->Close();
  kill(server, SIGSTOP);  // while nobody knows it
  EXPECT_TRUE(looksQuickly(*MakeJackBackend()));
  kill(server, SIGCONT);
  EXPECT_TRUE(Wait([this] { return Play(); }));
}

}  // namespace
}  // namespace iplug
