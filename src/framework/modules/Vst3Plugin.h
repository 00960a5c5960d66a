#pragma once

#include <array>
#include <atomic>
#include <memory>
#include <vector>

#include "framework/core/BlockRunner.h"
#include "framework/modules/HostedEditor.h"
#include "framework/modules/ModuleParts.h"
#include "framework/modules/Vst3Loop.h"
#include "framework/modules/Vst3Midi.h"
#include "framework/modules/Vst3Object.h"

namespace iplug::vst3 {

class Vst3View;

// Component and controller both store a state, and hosts ask both. The component's has everything,
// so that projects don't hold it twice.
struct StoringComponent : Component {
  virtual Result Save(Stream& to) = 0;
  virtual Result Load(Stream& from) = 0;
  Result GetState(Stream* to) final { return to ? Save(*to) : kInvalidArgument; }
  Result SetState(Stream* from) final { return from ? Load(*from) : kInvalidArgument; }
};
struct StatelessController : EditController {
  Result GetState(Stream*) final { return kNotImplemented; }
  Result SetState(Stream*) final { return kNotImplemented; }
  Result SetComponentState(Stream*) final { return kOk; }  // it is the same object
};

// Whom the plug-in tells what its user does. That may still wait for its turn, or be under way on
// another thread, when the instance ends. Hosts' objects may end with it: none is released after a
// call.
struct Listener {
  std::atomic<ComponentHandler*> handler{nullptr};
  std::atomic<ComponentHandler2*> second{nullptr};
  std::atomic<int> heldParam{-1};  // which the user is turning
};

// One plug-in in a VST3 host: component and controller in one.
class Vst3Plugin final : public Shared<StoringComponent, AudioProcessor, ProcessContextRequirements,
                                       StatelessController, MidiMapping>,
                         private HostLink {
 public:
  explicit Vst3Plugin(Object* moduleHost);

  PluginBase& Plugin() { return *mPlugin; }
  HostedEditor& Editor() { return mEditor; }
  Vst3View* openView = nullptr;  // one at a time

  // ---- Life ----
  Result QueryInterface(const Id& id, void** object) override;
  Result Initialize(Object* context) override;
  Result Terminate() override;
  Result GetControllerClassId(Id*) override { return kNotImplemented; }  // it is this one
  Result SetIoMode(int32_t) override { return kNotImplemented; }
  Result Save(Stream& to) override;
  Result Load(Stream& from) override;

  // ---- Buses ----
  int32_t GetBusCount(Media media, Direction direction) override;
  Result GetBusInfo(Media media, Direction direction, int32_t bus, BusInfo& info) override;
  Result GetRoutingInfo(Routing&, Routing&) override { return kNotImplemented; }
  Result ActivateBus(Media media, Direction direction, int32_t bus, uint8_t on) override;
  Result SetBusArrangements(Speakers* inputs, int32_t inputCount, Speakers* outputs,
                            int32_t outputCount) override;
  Result GetBusArrangement(Direction direction, int32_t bus, Speakers& speakers) override;

  // ---- Sound ----
  Result CanProcessSampleSize(int32_t size) override;
  uint32_t GetLatencySamples() override { return uint32_t(mPlugin->Config().latency); }
  uint32_t GetTailSamples() override { return kInfiniteTail; }  // echoes may never end
  uint32_t GetProcessContextRequirements() override;
  Result SetupProcessing(ProcessSetup& setup) override;
  Result SetActive(uint8_t on) override;
  Result SetProcessing(uint8_t) override { return kOk; }
  Result Process(ProcessData& data) override;

  // ---- Parameters: the plug-in's own, then those for MIDI. The id is the plug-in's index; hosts
  // list the important ones first, as some automate only the first hundreds ----
  int32_t GetParameterCount() override;
  Result GetParameterInfo(int32_t index, ParameterInfo& info) override;
  Result GetParamStringByValue(uint32_t id, double value, Text text) override;
  Result GetParamValueByString(uint32_t id, char16_t* text, double& value) override;
  double NormalizedParamToPlain(uint32_t id, double value) override;
  double PlainParamToNormalized(uint32_t id, double plain) override;
  double GetParamNormalized(uint32_t id) override;
  Result SetParamNormalized(uint32_t id, double value) override;
  Result GetMidiControllerAssignment(int32_t bus, int16_t channel, int16_t controller,
                                     uint32_t& id) override;

  // ---- Editor ----
  Result SetComponentHandler(ComponentHandler* handler) override;
  View* CreateView(const char* name) override;

 private:
  static constexpr int kSides = 2;  // all our buses are stereo

  // How a MIDI controller moves within a block.
  struct ControllerMove {
    int frame, turn;  // its first move at that frame, its second ...
    int index;        // of MidiParam
    double value;
  };

  void Delete() override;

  // ---- HostLink ----
  void BeginEdit(int param) override;
  void PerformEdit(int param, double normalised) override;
  void EndEdit(int param) override;
  void ParametersChanged() override;
  void StateChanged() override;
  bool RequestResize(int width, int height) override;

  std::vector<std::atomic<bool>>& Active(Direction direction) { return mActive[size_t(direction)]; }
  bool IsMono(Direction direction, int bus) const;
  int MidiIndex(uint32_t id);  // of MidiParam; -1: it isn't one
  bool IsEcho(int param, double value) const;

  void TakeParameters(ParameterChanges& changes);
  void TakeAutomation(int param, ValueQueue& moves);
  void TakeController(int index, ValueQueue& moves);
  void SendControllers();
  void TakeEvents(EventList& events);
  template <typename Sample>
  void Run(ProcessData& data, Sample** AudioBus::*samples);

  // What HostLink needs comes first: the plug-in may call it while it is made and deleted.
  const Kept<Object> mModuleHost;
  Kept<ComponentHandler> mHandler;
  Kept<ComponentHandler2> mSecondHandler;  // not all hosts have it
  const std::shared_ptr<Listener> mListener = std::make_shared<Listener>();
  const std::unique_ptr<PluginBase> mPlugin;
  HostedEditor mEditor;
  BlockRunner mRunner;
  std::vector<int> mListed;  // the plug-in's parameters, as hosts list them
  ProcessSetup mSetup{0, kFloat, 512, 44100};
  std::array<std::vector<std::atomic<bool>>, 2> mActive;  // the buses of each direction
  bool mMonoInput = false;                                // the first input bus has one channel
  std::vector<ControllerMove> mControllers;
  std::array<std::atomic<double>, MidiParam::kCount> mMidiValues;
  LentLoop mLoop;
};

}  // namespace iplug::vst3
