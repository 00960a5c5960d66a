/*
 * Runs a small plug-in in a test host and checks what its base class does between host, engine and
 * window: cutting blocks, ordering MIDI, reporting edits, saving state and carrying values to the
 * window. TestPlugin turns notes into a constant level and logs what it is told, and
 * RecordingEditor notes the values sent to controls. What comes from other threads or from a block
 * is shown on a tick, so those tests look before and after one.
 */
#include "framework/core/PluginBase.h"

#include <gtest/gtest.h>

#include <cmath>
#include <map>
#include <thread>

#include "framework/core/UiLoop.h"
#include "support/TestHost.h"

namespace iplug {
namespace {

constexpr int kParams = 5;
constexpr int kSteps = 3;  // a whole number 0..10

// Stands for the window: keeps what the controls of each parameter show.
struct RecordingEditor : EditorLink {
  // Writes into the plug-in's own map, so what was shown can still be read after the window is
  // gone.
  explicit RecordingEditor(std::map<int, double>& shown) : shown(shown) {}
  igraphics::IGraphics* Graphics() override {
    return reinterpret_cast<igraphics::IGraphics*>(this);  // only compared with null
  }
  bool Open(void*) override { return true; }
  void Close() override {}
  void TakeParameter(int param, double normalised) override { shown[param] = normalised; }
  bool DispatchKey(const IKeyPress&, bool) override { return true; }
  std::map<int, double>& shown;
};

// Holds each note at a constant level and writes down what it is told.
class TestPlugin : public PluginBase {
 public:
  explicit TestPlugin(const InstanceInfo& instance) : PluginBase(instance, Config()) {
    for (int i = 0; i < kParams; ++i) GetParam(i)->DefineDouble("P", 0, 0, 1, 0.1);
    GetParam(kSteps)->DefineInt("Steps", 0, 0, 10);
    SetEditorFactories([this] { return std::make_unique<RecordingEditor>(shown); }, nullptr);
  }
  static PluginConfig Config() {
    PluginConfig config;
    config.parameters = kParams;
    config.channelIO = "2-2.2";
    return config;
  }

  void ProcessMidiMsg(const IMidiMsg& message) override {
    messages.push_back(message);
    // Just notes the frame and level; ProcessBlock, which runs after the messages of its block,
    // fills in the sound.
    if (message.IsNoteOn()) start = message.offset, level = message.data2 / 127.0;
    if (message.IsNoteOff()) stop = message.offset;
  }
  void ProcessBlock(double** inputs, double** outputs, int frames) override {
    PluginBase::ProcessBlock(inputs, outputs, frames);
    blocks.push_back(frames);
    // Without a note-off the level lasts to the end of the block. The lower of start and end is
    // used below because a note that begins behind the note-off would turn the range around.
    const int end = stop >= 0 ? stop : frames;
    for (int c = 0; c < ConnectedOutputs(); ++c) {
      if (outputs[c]) std::fill(outputs[c] + std::min(start, end), outputs[c] + end, level);
    }
    // A held note goes on from frame 0 in the next block; after a note-off the level is 0 until
    // another note.
    start = 0;
    if (stop >= 0) stop = -1, level = 0;
    if (automated >= 0) SendParameterValueFromDelegate(automated, 0, true);
  }
  void OnParamChange(int param) override { applied[param] = GetParam(param)->Value(); }
  void OnParamChangeUI(int param, int source) override {
    changes.push_back({param, source});
    lastSeen[param] = GetParam(param)->Value();
  }
  void OnRestoreState() override { PluginBase::OnRestoreState(), ++restores; }
  void OnUIClose() override { hadUIWhenClosing = GetUI() != nullptr; }

  std::vector<IMidiMsg> messages;
  std::vector<int> blocks;
  int start = 0, stop = -1, automated = -1, restores = 0;
  double level = 0;
  std::map<int, double> shown, applied, lastSeen;
  std::vector<std::pair<int, int>> changes;
  bool hadUIWhenClosing = false;
};

using Call = TestHost::Call;

TEST(PluginBase, ANoteSoundsFromItsOwnFrame) {
  TestHost host;
  auto& plugin = host.Make<TestPlugin>();
  host.Note(60, 127, 100, 300);
  const Sound sound = host.Render(512);
  // The note begins in the first block and ends in the second, so the level has to last across the
  // cut.
  EXPECT_EQ(plugin.blocks, (std::vector{256, 256}));
  EXPECT_EQ(sound.FirstSound(), 100);
  EXPECT_EQ(sound.Peak(0, 100, 400), 1);
  EXPECT_EQ(sound.Peak(0, 400), 0);
}

TEST(PluginBase, TakesBlocksOfAnySizeAndMissingChannels) {
  TestHost host;
  auto& plugin = host.Make<TestPlugin>();
  host.LeaveOut(1);
  host.Note(60, 127, 5);
  host.Render(3, 1);
  const Sound sound = host.Render(5000, 5000);
  EXPECT_EQ(plugin.blocks, (std::vector{1, 1, 1, 5000}));
  // Three single frames have passed, so the note at 5 falls on frame 2 of the large block. Channel
  // 1 was left out and stays without sound.
  EXPECT_EQ(sound.FirstSound(0), 2);
  EXPECT_EQ(sound.FirstSound(1), -1);
  const size_t heard = plugin.messages.size();
  const IMidiMsg note = IMidiMsg::Make(IMidiMsg::kNoteOn, 0, 60, 1);
  plugin.HostBlock(nullptr, nullptr, 0, &note, 1, nullptr);
  EXPECT_EQ(plugin.blocks.size(), 4u);
  EXPECT_EQ(plugin.messages.size(), heard + 1) << "messages count without sound too";
}

TEST(PluginBase, MidiArrivesInOrderCheckedAndInsideTheBlock) {
  TestHost host;
  auto& plugin = host.Make<TestPlugin>();
  plugin.SendMidiMsgFromUI(IMidiMsg::Make(IMidiMsg::kNoteOn, 0, 72, 1));
  // Offsets are held inside the 64 frames, so 300 becomes 63 and -5 becomes 0, and the velocity of
  // 255 becomes 127. The two at frame 20 keep their order, the two with status 0xF0 and 0x12 are
  // dropped, and the window's note comes last though its offset is 0.
  const IMidiMsg midi[] = {{300, 0x90, 60, 255}, {20, 0xB0, 1, 2}, {-5, 0x80, 61, 0},
                           {20, 0xB0, 2, 3},     {0, 0xF0, 1, 1},  {0, 0x12, 1, 1}};
  std::vector<double> silence(64);
  double* channels[] = {silence.data(), silence.data(), silence.data(), silence.data()};
  plugin.HostBlock(channels, channels, 64, midi, int(std::size(midi)), nullptr);
  std::vector<std::array<int, 3>> seen;
  for (const IMidiMsg& m : plugin.messages) seen.push_back({m.offset, m.data1, m.data2});
  EXPECT_EQ(seen, (std::vector<std::array<int, 3>>{
                      {0, 61, 0}, {20, 1, 2}, {20, 2, 3}, {63, 60, 127}, {0, 72, 1}}));
}

TEST(PluginBase, AddsNoAllocationsToABlock) {
  TestHost host;
  auto& plugin = host.Make<TestPlugin>();  // its log grows in a block
  host.Render(256);
  // Shows that the counter sees what happens in a block; with room reserved for the logs, the
  // count must then stand still.
  EXPECT_GT(host.BlockWork().allocations, 0);
  plugin.blocks.reserve(100);
  plugin.messages.reserve(100);
  const int64_t before = host.BlockWork().allocations;
  host.Note(60, 100, 3, 400);
  host.Render(1024);
  EXPECT_EQ(host.BlockWork().allocations, before);
}

TEST(PluginBase, AControlsValueReachesHostEngineAndOtherControls) {
  TestHost host;
  auto& plugin = host.Make<TestPlugin>();
  ASSERT_TRUE(plugin.OpenEditor(nullptr));
  // On a range of 0 to 10 this is 5.2, which rounds to 5. Host and engine get the rounded value,
  // 0.5 and 5, but the controls show 0.52 as it was sent.
  plugin.SendParameterValueFromUI(kSteps, 0.52);
  EXPECT_EQ(host.calls, (std::vector<Call>{{Call::BeginEdit, kSteps},
                                           {Call::PerformEdit, kSteps, 0.5},
                                           {Call::EndEdit, kSteps}}));
  EXPECT_EQ(plugin.applied[kSteps], 5);
  EXPECT_EQ(plugin.shown[kSteps], 0.52);
  EXPECT_EQ(plugin.changes, (std::vector<std::pair<int, int>>{{kSteps, kUI}}));
}

TEST(PluginBase, EveryBeginOfAGestureHasItsEnd) {
  TestHost host;
  auto& plugin = host.Make<TestPlugin>();
  ASSERT_TRUE(plugin.OpenEditor(nullptr));
  plugin.EndInformHostOfParamChangeFromUI(0);  // never begun
  plugin.BeginInformHostOfParamChangeFromUI(0);
  plugin.BeginInformHostOfParamChangeFromUI(0);
  plugin.SendParameterValueFromUI(0, 1);
  // Ends one of two begins, so the host is told nothing yet. Closing the window ends both
  // gestures, which is why the end of 0 comes after the begin of 1.
  plugin.EndInformHostOfParamChangeFromUI(0);
  plugin.BeginInformHostOfParamChangeFromUI(1);
  plugin.CloseEditor();
  EXPECT_EQ(host.calls, (std::vector<Call>{{Call::BeginEdit, 0},
                                           {Call::PerformEdit, 0, 1},
                                           {Call::BeginEdit, 1},
                                           {Call::EndEdit, 0},
                                           {Call::EndEdit, 1}}));
  EXPECT_TRUE(plugin.hadUIWhenClosing);
  EXPECT_EQ(plugin.GetUI(), nullptr);
}

TEST(PluginBase, TheLastOfManyValuesFromOtherThreadsIsShown) {
  TestHost host;
  auto& plugin = host.Make<TestPlugin>();
  ASSERT_TRUE(plugin.OpenEditor(nullptr));
  std::atomic<int> running{3};
  std::vector<std::thread> writers;
  for (int t = 0; t < 3; ++t) {
    writers.emplace_back([&, t] {
      for (int i = 1; i <= 100'000; ++i) {
        plugin.GetParam(2)->SetNormalized(i / 100'000.0 / (t + 1));
        plugin.SendParameterValueFromDelegate(2, 0, true);
      }
      --running;
    });
  }
  while (running > 0) plugin.Tick();
  for (std::thread& writer : writers) writer.join();
  // The threads end on 1, 0.5 and 0.333, and any may be last. One more tick after they have joined
  // must show what the parameter holds, not the 0 passed along above.
  plugin.Tick();
  EXPECT_EQ(plugin.shown[2], plugin.GetParam(2)->Value());
  EXPECT_EQ(plugin.lastSeen[2], plugin.GetParam(2)->Value());
}

TEST(PluginBase, WhatABlockShowsWaitsForTheTick) {
  TestHost host;
  auto& plugin = host.Make<TestPlugin>();
  plugin.automated = 1;
  host.Automate(2, 0.75);
  host.Render(256);
  EXPECT_TRUE(plugin.changes.empty());
  host.Render(960);  // 25 ms in all
  // The plug-in sent parameter 1 from each block, yet it is shown once.
  EXPECT_EQ(plugin.changes, (std::vector<std::pair<int, int>>{{2, kHost}, {1, kDelegate}}));
}

TEST(PluginBase, AStateComesBackWholeOrNotAtAll) {
  TestHost host;
  auto& plugin = host.Make<TestPlugin>();
  for (int i = 0; i < kParams; ++i) plugin.GetParam(i)->SetNormalized(0.1 * (i + 1));
  std::vector<uint8_t> state;
  ASSERT_TRUE(plugin.HostSaveState(state));

  auto& other = host.Make<TestPlugin>();
  // A state cut short at any length must be refused and leave parameter 0 at its default.
  for (size_t size = 0; size < state.size(); ++size) {
    EXPECT_FALSE(other.HostLoadState(state.data(), size));
    EXPECT_EQ(other.GetParam(0)->Value(), 0);
  }
  ASSERT_TRUE(other.HostLoadState(state.data(), state.size()));
  EXPECT_DOUBLE_EQ(other.GetParam(4)->Value(), 0.5);
  EXPECT_DOUBLE_EQ(other.applied[4], 0.5);
  // Loading sets the values at once, but OnRestoreState waits for the tick and runs once.
  EXPECT_EQ(other.restores, 0);
  other.Tick();
  other.Tick();
  EXPECT_EQ(other.restores, 1);
}

TEST(PluginBase, PostedWorkRunsOnTheTickAndEndsWithThePlugin) {
  TestHost host;
  auto& plugin = host.Make<TestPlugin>();
  const std::weak_ptr<UiQueue> queue = plugin.Queue();
  int runs = 0;
  std::thread([&] { queue.lock()->Post([&] { ++runs; }); }).join();
  EXPECT_EQ(runs, 0);
  plugin.Tick();
  EXPECT_EQ(runs, 1);
  plugin.Post([&] { ++runs; });
  // The second piece of work is still waiting, and is dropped with the queue instead of run.
  host.Unload();
  EXPECT_EQ(queue.lock(), nullptr);
  EXPECT_EQ(runs, 1);
}

}  // namespace
}  // namespace iplug
