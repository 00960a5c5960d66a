#pragma once

#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <utility>
#include <vector>

#include "framework/core/PluginBase.h"
#include "support/FakeClock.h"
#include "support/Sound.h"

// A host without devices or a screen. It owns one plug-in, plays events to it at exact frames,
// hands back the sound and logs what the plug-in tells it:
//
//   TestHost host;
//   auto& synth = host.Make<Zarvine>();
//   host.Note(60, 100, 0, 24000);
//   Sound sound = host.Render(48000);
//
// Frames `at` count from now, the start of the next Render. Time follows the rendered sound, and
// the plug-in's ticks run with it.
class TestHost : public iplug::HostLink {
 public:
  explicit TestHost(iplug::Deliverable kind = iplug::Deliverable::Vst3, double sampleRate = 48000,
                    int blockSize = 256);
  ~TestHost() override;

  template <typename Plugin>
  Plugin& Make() {
    auto made = std::make_unique<Plugin>(iplug::InstanceInfo{mKind, this});
    Plugin& plugin = *made;
    mPlugin = std::move(made);
    ConnectAll();
    return plugin;
  }
  iplug::PluginBase& Plugin() { return *mPlugin; }
  void Unload() { mPlugin.reset(); }

  // Another number of channels, such as 1 for mono.
  void Connect(int inputs, int outputs);
  // The plug-in gets a null pointer for the channel; it stays silent in the sound.
  void LeaveOut(int outputChannel) { mLeftOut.insert(outputChannel); }

  void Note(int key, int velocity, int64_t at = 0, int64_t length = 0);  // length 0: it stays held
  void Midi(iplug::IMidiMsg message, int64_t at = 0);  // its offset is set when it is played
  void Automate(int param, double normalised, int64_t at = 0);
  // Runs before the block that contains the frame, as a host changes its settings.
  void Schedule(int64_t at, std::function<void()> change);
  void ApplyDue();          // what is scheduled for now, without a block
  void Input(Sound sound);  // from now, then silence
  // Null until set: such a host tells no time. While it plays, the beats go on with the sound.
  std::optional<iplug::HostTime> time;

  Sound Render(int frames, int blockSize = 0);  // 0: the size told to the plug-in

  // What the plug-in's blocks have cost so far.
  struct Work {
    int64_t allocations = 0, frees = 0;
    int64_t locks = 0;  // see LockCounter
    double seconds = 0;
  };
  const Work& BlockWork() const { return mWork; }

  struct Call {
    enum What { BeginEdit, PerformEdit, EndEdit, ParametersChanged, Resize, RestartAudio } what;
    int param = -1;
    double value = 0;
    bool operator==(const Call&) const = default;
  };
  std::vector<Call> calls;
  int changes = 0;  // that no parameter tells
  bool allowsResize = true;

  void BeginEdit(int param) override { calls.push_back({Call::BeginEdit, param}); }
  void PerformEdit(int param, double n) override { calls.push_back({Call::PerformEdit, param, n}); }
  void EndEdit(int param) override { calls.push_back({Call::EndEdit, param}); }
  void ParametersChanged() override { calls.push_back({Call::ParametersChanged}); }
  void StateChanged() override { ++changes; }
  bool RequestResize(int width, int height) override;
  void RestartAudio() override { calls.push_back({Call::RestartAudio}); }

 private:
  void ConnectAll();
  void ApplyChanges(int64_t end);
  void RenderBlock(Sound& sound, int start, int frames);

  const iplug::Deliverable mKind;
  const double mSampleRate;
  const int mBlockSize;
  int mInputs = 0, mOutputs = 0;
  std::set<int> mLeftOut;
  int64_t mPosition = 0;  // frames rendered so far
  // By frame; at one frame note ends come first, so that a repeated note sounds again.
  std::multimap<std::pair<int64_t, int>, iplug::IMidiMsg> mMidi;
  std::multimap<int64_t, std::function<void()>> mChanges;
  Sound mInput;
  int64_t mInputStart = 0;
  Work mWork;
  FakeClock mClock;
  std::unique_ptr<iplug::PluginBase> mPlugin;
};
