#include "framework/shell/IPlugAPP.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "framework/os/Files.h"
#include "support/FakeClock.h"
#include "support/FakeDevices.h"
#include "support/ScratchFolder.h"

namespace iplug {
namespace {

constexpr int64_t kSecond = 1000 * kMillisecond;

class TestPlugin : public PluginBase {
 public:
  explicit TestPlugin(const InstanceInfo& instance) : PluginBase(instance, Config()) {}
  static PluginConfig Config() {
    PluginConfig config;
    config.channelIO = "2-2";
    return config;
  }
  bool WantsAudioInput() override { return wantsInput; }
  void SetMicInputState(bool on) override { hasInput = on; }
  bool wantsInput = true, hasInput = false;
};

class IPlugAPPTest : public testing::Test {
 protected:
  IPlugAPPTest() {
    fake.drivers = {"ALSA", "PulseAudio"};
    fake.devices = {{0, "Card", 2, 2, {44100, 48000}, 48000, 0, true, true},
                    {1, "Interface", 0, 8, {48000, 96000}, 96000, 0, false, false}};
    midi.inputs = {"Keys"};
  }
  void TearDown() override { PullOut(); }
  void PullOut() {
    if (fake.Main()) fake.Main()->isGone = true;
  }
  ProgramParts Parts() {
    ProgramParts parts;
    parts.title = "Test";
    parts.dataFolder = folder / "data";
    parts.makePlugin = [](const InstanceInfo& i) { return std::make_unique<TestPlugin>(i); };
    parts.sound.make = fake.Factory();
    parts.midi = midi.Make();
    return parts;
  }

  FakeClock clock;
  ScratchFolder folder;
  FakeAudio fake;
  FakeMidi midi;
};

TEST_F(IPlugAPPTest, TheFirstStartTakesTheSystemsDefaults) {
  IPlugAPP app(Parts());
  ASSERT_TRUE(app.Start());
  ASSERT_NE(fake.Main(), nullptr);
  EXPECT_EQ(app.Sound().Audio().Driver(), "PulseAudio");
  EXPECT_EQ(fake.Main()->How().output, 0);
  EXPECT_EQ(fake.Main()->How().input, 0);
  EXPECT_EQ(fake.Main()->How().rate, 48000);
  EXPECT_EQ(fake.Main()->How().frames, 1024);
  EXPECT_TRUE(midi.IsOpen("Keys"));
  PullOut();
}

TEST_F(IPlugAPPTest, AKeyboardPlaysWheneverItIsPluggedIn) {
  IPlugAPP app(Parts());
  ASSERT_TRUE(app.Start());
  midi.inputs.push_back("Pads");
  midi.Replug("Keys");
  EXPECT_FALSE(midi.IsOpen("Keys"));
  clock.Advance(2 * kSecond);
  EXPECT_TRUE(midi.IsOpen("Keys"));
  EXPECT_TRUE(midi.IsOpen("Pads"));
  PullOut();
}

TEST_F(IPlugAPPTest, AnotherCopyOnTheSameFilesDoesNotStart) {
  IPlugAPP app(Parts());
  ASSERT_TRUE(app.Start());
  EXPECT_FALSE(IPlugAPP(Parts()).Start());
  PullOut();
  app.Stop();
  IPlugAPP next(Parts());
  EXPECT_TRUE(next.Start());
  PullOut();
}

TEST_F(IPlugAPPTest, AStreamThatBreaksIsStartedAgainOnItsOwnDevice) {
  IPlugAPP app(Parts());
  ASSERT_TRUE(app.Start());
  PullOut();
  const std::vector<AudioDevice> before = fake.devices;
  fake.devices = {{0, "Other card", 2, 2, {48000}, 48000, 0, true, true}};
  clock.Advance(kSecond);
  EXPECT_EQ(fake.Main(), nullptr);
  fake.devices = before;
  clock.Advance(kSecond / 4);
  ASSERT_NE(fake.Main(), nullptr);
  EXPECT_EQ(fake.Main()->How().rate, 48000);
  PullOut();
}

TEST_F(IPlugAPPTest, SoundReturnsOnWhateverDeviceThereIs) {
  const std::vector<AudioDevice> none = {};
  const std::vector<AudioDevice> twins = {{0, "Twin", 0, 2, {48000}, 48000, 0, false, false},
                                          {1, "Twin", 0, 2, {48000}, 48000, 0, false, false}};
  fake.devices = none;
  IPlugAPP app(Parts());
  ASSERT_TRUE(app.Start());
  EXPECT_EQ(app.Sound().Text(), "No sound");
  fake.devices = twins;  // the sound server came late, and none of them is the default
  clock.Advance(4 * kSecond);
  ASSERT_NE(fake.Main(), nullptr);
  EXPECT_EQ(app.Sound().Text(), "Twin (PulseAudio)");

  PullOut();
  fake.devices = {{0, "Other name", 0, 2, {48000}, 48000, 0, true, true}};
  clock.Advance(2 * kSecond);
  ASSERT_NE(fake.Main(), nullptr);
  EXPECT_EQ(app.Sound().Text(), "Other name (PulseAudio)");
  PullOut();
}

TEST_F(IPlugAPPTest, ADefaultThatDoesNotOpenIsNoReasonForSilence) {
  fake.accepts = [](const FakeAudio::Attempt& attempt) { return attempt.output != 0; };
  IPlugAPP app(Parts());
  ASSERT_TRUE(app.Start());
  EXPECT_EQ(app.Sound().Text(), "Interface (PulseAudio)");
  PullOut();
}

TEST_F(IPlugAPPTest, TheChosenDeviceIsTakenAsSoonAsItIsThere) {
  std::filesystem::create_directories(folder / "data");
  WriteWholeFile(folder / "data/shell.ini", "outputDevice=Interface\n");
  const std::vector<AudioDevice> both = fake.devices;
  fake.devices.pop_back();
  IPlugAPP app(Parts());
  ASSERT_TRUE(app.Start());
  EXPECT_EQ(app.Sound().Text(), "Card (PulseAudio)");
  fake.devices = both;
  clock.Advance(4 * kSecond);
  EXPECT_EQ(app.Sound().Text(), "Interface (PulseAudio)");
  PullOut();
}

TEST_F(IPlugAPPTest, AChosenCardIsTakenAgainThoughLookingForItDisturbs) {
  std::filesystem::create_directories(folder / "data");
  WriteWholeFile(folder / "data/shell.ini", "driver=ALSA\noutputDevice=Interface\n");
  const std::vector<AudioDevice> both = fake.devices;
  IPlugAPP app(Parts());
  ASSERT_TRUE(app.Start());
  fake.devices.pop_back();
  PullOut();
  clock.Advance(4 * kSecond);
  EXPECT_EQ(app.Sound().Text(), "Card (ALSA)");
  const size_t attempts = fake.attempts.size();
  clock.Advance(4 * kSecond);
  EXPECT_EQ(fake.attempts.size(), attempts);
  fake.devices = both;
  fake.hasNewDevices = true;
  clock.Advance(kSecond);
  EXPECT_EQ(app.Sound().Text(), "Interface (ALSA)");

  fake.devices.pop_back();
  PullOut();
  clock.Advance(4 * kSecond);
  EXPECT_EQ(app.Sound().Text(), "Card (ALSA)");
  fake.devices = both;  // and the other one breaks before anybody has looked
  PullOut();
  clock.Advance(kSecond);
  EXPECT_EQ(app.Sound().Text(), "Interface (ALSA)");
  PullOut();
}

TEST_F(IPlugAPPTest, AlsasDefaultIsTakenAgainToo) {
  std::filesystem::create_directories(folder / "data");
  WriteWholeFile(folder / "data/shell.ini", "driver=ALSA\n");
  const std::vector<AudioDevice> both = fake.devices;
  IPlugAPP app(Parts());
  ASSERT_TRUE(app.Start());
  fake.devices.erase(fake.devices.begin());
  PullOut();
  clock.Advance(4 * kSecond);
  EXPECT_EQ(app.Sound().Text(), "Interface (ALSA)");
  fake.devices = both;
  fake.hasNewDevices = true;
  clock.Advance(kSecond);
  EXPECT_EQ(app.Sound().Text(), "Card (ALSA)");
  PullOut();
}

TEST_F(IPlugAPPTest, AMicrophoneThatFailsOrIsNotWantedCostsNoSound) {
  fake.accepts = [](const FakeAudio::Attempt& a) { return a.input == -1; };
  IPlugAPP app(Parts());
  ASSERT_TRUE(app.Start());
  auto& plugin = static_cast<TestPlugin&>(app.Plugin());
  EXPECT_TRUE(app.Sound().Audio().IsRunning());
  EXPECT_FALSE(plugin.hasInput);

  fake.accepts = [](const FakeAudio::Attempt&) { return true; };
  PullOut();
  app.RestartAudio();
  EXPECT_EQ(fake.Main()->How().input, 0);
  EXPECT_TRUE(plugin.hasInput);
  plugin.wantsInput = false;
  PullOut();
  app.RestartAudio();
  EXPECT_EQ(fake.Main()->How().input, -1);
  EXPECT_FALSE(plugin.hasInput);
  PullOut();
}

TEST_F(IPlugAPPTest, SettingsThatWorkAreKeptOthersAreUndone) {
  {
    IPlugAPP app(Parts());
    ASSERT_TRUE(app.Start());
    ShellSettings wanted;
    wanted.driver = "PulseAudio";
    wanted.outputDevice = "Interface";
    wanted.inputDevice = "";
    wanted.sampleRate = 96000;
    wanted.bufferSize = 128;
    wanted.midiInputs = {{"Pads", "Keys = 2"}};
    PullOut();
    EXPECT_TRUE(app.Apply(wanted));
    EXPECT_FALSE(midi.IsOpen("Keys"));

    ShellSettings missing = wanted;
    missing.outputDevice = "Sold";
    PullOut();
    EXPECT_FALSE(app.Apply(missing));
    ASSERT_NE(fake.Main(), nullptr);
    EXPECT_EQ(fake.Main()->How().output, 1);
    EXPECT_EQ(app.Sound().Settings(), wanted);
    EXPECT_EQ(ReadShellSettings(folder / "data/shell.ini"), wanted);
    PullOut();
  }
  IPlugAPP next(Parts());
  ASSERT_TRUE(next.Start());
  EXPECT_EQ(fake.Main()->How().rate, 96000);
  EXPECT_EQ(fake.Main()->How().frames, 128);
  PullOut();
}

TEST(ShellSettings, ABufferThatNobodyChoseIsAutomatic) {
  const ScratchFolder folder;
  const std::string path = folder / "shell.ini";
  WriteWholeFile(path, "bufferSize=1024\n");  // as earlier versions wrote it
  EXPECT_EQ(ReadShellSettings(path).bufferSize, 0);
  WriteWholeFile(path, "bufferSize=128\n");
  EXPECT_EQ(ReadShellSettings(path).bufferSize, 128);
  ShellSettings chosen;
  chosen.bufferSize = 1024;
  ASSERT_TRUE(WriteShellSettings(path, chosen));
  EXPECT_EQ(ReadShellSettings(path), chosen);
}

TEST(ShellSettings, StrangeValuesLeaveTheDefaults) {
  const ScratchFolder folder;
  const std::string path = folder / "shell.ini";
  WriteWholeFile(path, "\xFF=\nsampleRate=-5\r\nbufferSize=99999999999\nmidiInputs=\nnonsense");
  ShellSettings expected;
  expected.midiInputs.emplace();
  EXPECT_EQ(ReadShellSettings(path), expected);
  EXPECT_EQ(ReadShellSettings(folder / "missing"), ShellSettings());
}

}  // namespace
}  // namespace iplug
