#include "framework/shell/StandaloneAudio.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <chrono>
#include <cmath>
#include <thread>

#include "framework/core/Clock.h"
#include "support/FakeClock.h"
#include "support/FakeDevices.h"
#include "support/Sound.h"

namespace iplug {
namespace {

using Attempt = FakeAudio::Attempt;
constexpr auto k32 = SampleFormat::Float32;
constexpr auto k64 = SampleFormat::Float64;

// Gives out 0.5 plus what comes in, and keeps its MIDI with the time since the first frame.
class Through : public PluginBase {
 public:
  Through() : PluginBase({Deliverable::Standalone, nullptr}, Config()) {}
  static PluginConfig Config() {
    PluginConfig config;
    config.channelIO = "2-2";
    return config;
  }
  void ProcessMidiMsg(const IMidiMsg& message) override {
    messages.push_back(message);
    messages.back().offset += played;
  }
  void ProcessBlock(double** inputs, double** outputs, int frames) override {
    for (int c = 0; c < 2; ++c) {
      for (int i = 0; i < frames; ++i) outputs[c][i] = level + inputs[c][i];
    }
    played += frames;
  }
  double level = 0.5;
  int played = 0;
  std::vector<IMidiMsg> messages;
};

class StandaloneAudioTest : public testing::Test {
 protected:
  StandaloneAudioTest() {
    // id, name, inputs, outputs, rates, preferred, current
    fake.devices = {{0, "Card", 2, 2, {44100, 48000, 96000}, 48000, 0},
                    {1, "Microphone", 1, 0, {44100}, 44100, 0},
                    {2, "Headset", 1, 2, {24000, 48000}, 48000, 0}};
    shell.UseDriver("ALSA");
  }
  void TearDown() override {
    if (fake.Main()) fake.Main()->isGone = true;  // nothing to wait for
  }
  std::vector<int> TriedRates() const {
    std::vector<int> rates;
    for (const Attempt& a : fake.attempts) {
      if (rates.empty() || rates.back() != a.rate) rates.push_back(a.rate);
    }
    return rates;
  }
  bool Start(std::optional<int> input, int output, int rate, int frames) {
    shell.Devices();
    return shell.StartAudio(input, output, rate, frames);
  }
  // Fades in, as every first buffer does.
  void SkipFirstBuffer() { fake.Main()->Run(64); }

  FakeClock clock;
  Through plugin;
  FakeAudio fake;
  FakeMidi fakeMidi;
  MidiInputs midi{fakeMidi.Make()};
  StandaloneAudio shell{plugin, midi, fake.Factory()};
};

TEST_F(StandaloneAudioTest, TriesWantedSettingsFirstThenAllOthers) {
  fake.accepts = [](const Attempt&) { return false; };
  EXPECT_FALSE(Start({}, 0, 96000, 256));
  EXPECT_EQ(TriedRates(), (std::vector{96000, 48000, 44100}));
  std::vector<int> sizes;
  for (int i = 0; i < 4; ++i) sizes.push_back(fake.attempts[size_t(i)].frames);
  EXPECT_EQ(sizes, (std::vector{256, 1024, 2048, 4096}));
  EXPECT_TRUE(std::all_of(fake.attempts.begin(), fake.attempts.end(),
                          [](const Attempt& a) { return a.format == k64 && a.input == -1; }));

  fake.attempts.clear();
  EXPECT_FALSE(Start({}, 0, 22050, 3000));  // a rate that the card lacks
  EXPECT_EQ(TriedRates(), (std::vector{48000, 44100, 96000}));
  EXPECT_EQ(fake.attempts[1].frames, 4096);
}

TEST_F(StandaloneAudioTest, AHeadsetRunsItsVoiceRateWithBothSidesInOneStream) {
  EXPECT_TRUE(Start(2, 2, 48000, 512));
  const Attempt& first = fake.attempts.at(0);
  EXPECT_EQ(first.rate, 24000);
  EXPECT_EQ(first.format, k32);
  EXPECT_EQ(first.inputChannels, 1);
  EXPECT_EQ(fake.attempts.size(), 1u);
  EXPECT_EQ(fake.InputOnly(), nullptr);
  SkipFirstBuffer();
  // Its one channel feeds both sides.
  const auto out = fake.Main()->Run(2, {{0.25, -0.5}});
  EXPECT_EQ(out, (FakeAudio::Stream::Channels{{0.75, 0}, {0.75, 0}}));
}

// Three keys of the first sound reach 1.4.
TEST_F(StandaloneAudioTest, TurnsDownWhatWouldClipInTheDevice) {
  ASSERT_TRUE(Start(0, 0, 48000, 4800));
  SkipFirstBuffer();
  plugin.level = 0;
  Sound sound;
  sound.channels.resize(2);
  const auto play = [&](double level) {
    std::vector<double> sine(4800);
    for (size_t i = 0; i < sine.size(); ++i)
      sine[i] = level * std::sin(2 * M_PI * 0.01 * double(i));
    std::vector<double> quieter = sine;
    for (double& x : quieter) x /= 2;
    sound.channels = fake.Main()->Run(4800, {sine, quieter});
  };
  play(1.4);
  EXPECT_NEAR(sound.Peak(0), 0.891, 0.001);
  play(1.4);
  EXPECT_NEAR(sound.Peak(1), 0.891 / 2, 0.001);  // both sides alike
  EXPECT_LT(sound.LevelAt(1440), 0.0005);        // no harmonics
  // A song with a loud beat every two seconds keeps its own levels.
  for (int i = 1; i < 80; ++i) {
    const bool loud = i % 20 == 0;
    play(loud ? 1.4 : 0.5);
    ASSERT_NEAR(sound.Peak(), 0.891 / 1.4 * (loud ? 1.4 : 0.5), 0.001) << i;
  }
  for (int i = 0; i < 65; ++i) {  // its way back takes five seconds
    const double before = sound.Peak();
    play(0.5);
    ASSERT_LT(sound.Peak(), 1.02 * before);
  }
  EXPECT_EQ(sound.Peak(), 0.5);
}

TEST_F(StandaloneAudioTest, PlaysInBuffersOfWhateverLengthTheDeviceLikes) {
  fake.grantedFrames = 441;
  EXPECT_TRUE(Start({}, 0, 44100, 256));
  EXPECT_EQ(plugin.GetSampleRate(), 44100);
  EXPECT_EQ(shell.BufferFrames(), 441);
  SkipFirstBuffer();
  EXPECT_EQ(fake.Main()->Run(10000)[1], std::vector<double>(10000, 0.5));
  EXPECT_EQ(shell.BufferFrames(), 10000);
}

TEST_F(StandaloneAudioTest, AnotherInputDeviceKeepsItsPitch) {
  ASSERT_TRUE(Start(1, 0, 48000, 480));
  plugin.level = 0;
  FakeAudio::Stream* microphone = fake.InputOnly();
  ASSERT_NE(microphone, nullptr);
  EXPECT_EQ(microphone->How().rate, 44100);
  EXPECT_EQ(fake.Main()->How().inputChannels, 0);

  Sound heard{48000, {{}, {}}};
  int played = 0;
  for (int buffer = 0; buffer < 100; ++buffer) {  // 10 ms each
    FakeAudio::Stream::Channels tone(1);
    for (int i = 0; i < 441; ++i)
      tone[0].push_back(std::sin(2 * M_PI * 440 * played++ / 44100) / 2);
    microphone->Run(441, tone);
    const auto out = fake.Main()->Run(480);
    for (size_t c = 0; c < 2; ++c) {
      heard.channels[c].insert(heard.channels[c].end(), out[c].begin(), out[c].end());
    }
  }
  EXPECT_NEAR(heard.Frequency(0, 4800), 440, 0.1);
  EXPECT_NEAR(heard.Rms(1, 4800), std::sqrt(0.5) / 2, 0.005);

  microphone->isGone = true;  // the output plays on, with silence coming in
  for (int buffer = 0; buffer < 20; ++buffer) fake.Main()->Run(480);
  EXPECT_EQ(fake.Main()->Run(480)[0], std::vector<double>(480));
}

TEST_F(StandaloneAudioTest, TellsHowLongSoundNeedsToTheEarAndBack) {
  ASSERT_TRUE(Start(1, 0, 48000, 480));
  plugin.level = 0;
  fake.Main()->latency = 0.05;       // seconds until its first frame is heard
  fake.InputOnly()->latency = 0.03;  // since its first frame was recorded
  double recorded = 0, came = 0;     // when a click was, in seconds
  for (int buffer = 0; buffer < 100; ++buffer) {
    FakeAudio::Stream::Channels sound(1, std::vector<double>(441));
    if (buffer == 50) {
      sound[0][300] = 1;
      recorded = 1e-9 * double(Now()) - 0.03 + 300.0 / 44100;
    }
    fake.InputOnly()->Run(441, sound);
    clock.Advance(4 * kMillisecond);
    const auto out = fake.Main()->Run(480)[0];
    const auto loudest = std::max_element(out.begin(), out.end());
    if (*loudest > 0.5) came = 1e-9 * double(Now()) + double(loudest - out.begin()) / 48000;
    clock.Advance(6 * kMillisecond);
  }
  EXPECT_NEAR(plugin.InputLatency(), 0.05 + came - recorded, 0.001);

  clock.Advance(2000 * kMillisecond);  // nothing comes in any more
  fake.Main()->Run(480);
  EXPECT_EQ(plugin.InputLatency(), 0) << "takes would wait for it";
}

TEST_F(StandaloneAudioTest, AnInputThatCannotStartEndsTheStart) {
  fake.accepts = [](const Attempt& a) { return a.output >= 0; };
  EXPECT_FALSE(Start(1, 0, 48000, 480));
  EXPECT_FALSE(shell.IsRunning());
  EXPECT_EQ(fake.Main(), nullptr);
}

TEST_F(StandaloneAudioTest, FadesInAtTheStartAndOutAtTheEnd) {
  ASSERT_TRUE(Start({}, 0, 48000, 4));
  FakeAudio::Stream* stream = fake.Main();
  EXPECT_EQ(stream->Run(4)[0], (std::vector{0.0, 0.125, 0.25, 0.375}));
  EXPECT_EQ(stream->Run(4)[1], (std::vector{0.5, 0.5, 0.5, 0.5}));

  std::vector<double> last;
  std::atomic<bool> stopped{false};
  std::thread device([&] {
    while (!stopped) {
      const auto out = stream->Run(4);
      if (out[0][0] != 0.5 && last.empty()) last = out[0];
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
  });
  shell.StopAudio();
  stopped = true;
  device.join();
  EXPECT_EQ(last, (std::vector{0.375, 0.25, 0.125, 0.0}));
}

TEST_F(StandaloneAudioTest, GivesUpADeviceThatNoLongerCalls) {
  ASSERT_TRUE(Start({}, 0, 48000, 512));
  shell.StopAudio();  // returns, though nobody plays the fade
  EXPECT_FALSE(shell.IsRunning());

  ASSERT_TRUE(Start({}, 0, 48000, 512));
  fake.Main()->isGone = true;
  EXPECT_FALSE(shell.IsRunning());
  EXPECT_TRUE(Start({}, 0, 48000, 512));  // without a wait
  EXPECT_TRUE(shell.IsRunning());
}

TEST_F(StandaloneAudioTest, MidiKeepsItsPaceOneBufferLate) {
  fakeMidi.inputs = {"Keys", "Pads"};
  midi.Open({{"Keys", "Not there"}});
  EXPECT_FALSE(fakeMidi.IsOpen("Pads"));
  ASSERT_TRUE(Start({}, 0, 48000, 480));
  fake.Main()->Run(480);
  clock.Advance(3 * kMillisecond);
  fakeMidi.Send("Keys", {0x90, 60, 100});
  clock.Advance(4 * kMillisecond);
  fakeMidi.Send("Keys", {0xC0, 5});
  fakeMidi.Send("Keys", {0xF0, 1, 2, 3, 0xF7});
  clock.Advance(8 * kMillisecond);  // the next buffer is late
  fakeMidi.Send("Keys", {0x80, 60, 0});
  fake.Main()->Run(480);
  ASSERT_EQ(plugin.messages.size(), 3u);
  EXPECT_EQ(plugin.messages[0].offset, 480 + 144);
  EXPECT_EQ(plugin.messages[1].offset, 480 + 336);
  EXPECT_EQ(plugin.messages[1].data1, 5);
  EXPECT_EQ(plugin.messages[2].offset, 480 + 479);
}

TEST_F(StandaloneAudioTest, WhatIsPlayedWithoutADeviceLeavesNoNoteBehind) {
  fakeMidi.inputs = {"Keys"};
  midi.Open({});
  ASSERT_TRUE(Start({}, 0, 48000, 480));
  fakeMidi.Send("Keys", {0x90, 60, 100});
  fake.Main()->Run(480);
  plugin.messages.clear();
  for (int i = 0; i < 600; ++i) {  // more than is kept
    fakeMidi.Send("Keys", {0x90, 62, 100});
    fakeMidi.Send("Keys", {0x80, 62, 0});
  }
  fakeMidi.Send("Keys", {0x80, 60, 0});
  clock.Advance(3000 * kMillisecond);
  fake.Main()->Run(480);
  ASSERT_FALSE(plugin.messages.empty());
  for (const IMidiMsg& message : plugin.messages) EXPECT_TRUE(message.IsNoteOff());
  EXPECT_EQ(plugin.messages.back().data1, 60);
}

TEST_F(StandaloneAudioTest, WheelsAndPressureComeBackWithoutADevice) {
  fakeMidi.inputs = {"Keys"};
  midi.Open({});
  ASSERT_TRUE(Start({}, 0, 48000, 480));
  const std::vector<uint8_t> ends[] = {
      {0xE0, 0, 64}, {0xE5, 0, 64}, {0xD0, 0}, {0xA0, 60, 0}, {0xB0, 64, 0}};
  for (int i = 1; i < 600; ++i) {  // more than is kept
    const auto position = uint8_t(i % 127 + 1);
    for (const uint8_t status : {0xE0, 0xE5}) fakeMidi.Send("Keys", {status, 1, position});
    fakeMidi.Send("Keys", {0xD0, position});
    fakeMidi.Send("Keys", {0xA0, 60, position});
    fakeMidi.Send("Keys", {0xB0, 64, 127});
  }
  for (const auto& end : ends) fakeMidi.Send("Keys", end);
  fake.Main()->Run(480);
  ASSERT_GE(plugin.messages.size(), std::size(ends));
  const IMidiMsg* last = &plugin.messages.back() - (std::size(ends) - 1);
  for (const auto& end : ends) {
    EXPECT_EQ(last->status, end[0]);
    EXPECT_EQ(last->data1, end[1]);
    EXPECT_EQ(last->data2, end.size() > 2 ? end[2] : 0);
    ++last;
  }
}

TEST_F(StandaloneAudioTest, AKeyboardThatIsPulledOutLetsGo) {
  fakeMidi.inputs = {"Keys", "Pads"};
  midi.Open({});
  ASSERT_TRUE(Start({}, 0, 48000, 480));
  fakeMidi.Send("Keys", {0x90, 60, 100});
  fakeMidi.Send("Keys", {0x90, 62, 100});
  fakeMidi.Send("Keys", {0x80, 62, 0});
  fakeMidi.Send("Keys", {0xB2, 64, 127});
  fakeMidi.Send("Keys", {0xE2, 0, 96});
  fakeMidi.Send("Keys", {0xD2, 90});
  fakeMidi.Send("Keys", {0xA2, 60, 90});
  fakeMidi.Send("Keys", {0xE3, 0, 96});
  fakeMidi.Send("Keys", {0xE3, 0, 64});
  fakeMidi.Send("Pads", {0x90, 36, 100});
  fake.Main()->Run(480);
  plugin.messages.clear();
  fakeMidi.inputs = {"Pads"};
  midi.Follow();
  fake.Main()->Run(480);
  std::vector<std::array<int, 3>> ends;
  for (const IMidiMsg& m : plugin.messages) ends.push_back({m.status, m.data1, m.data2});
  EXPECT_EQ(ends, (std::vector<std::array<int, 3>>{
                      {0x80, 60, 0}, {0xA2, 60, 0}, {0xB2, 64, 0}, {0xE2, 0, 64}, {0xD2, 0, 0}}));
}

}  // namespace
}  // namespace iplug
