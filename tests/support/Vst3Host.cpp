/*
 * Plays the host for a VST3 module. The constructor loads it, makes one component and switches on
 * its buses and processing; the destructor takes all this down again. Play turns moves and MIDI
 * into parameter queues and events that live on the stack for one Process call. In the other
 * direction, the plug-in reports edits to Link, asks Frame for a new size and registers files with
 * Loop, which Idle then serves. The editor's view is made when first needed and dropped by
 * CloseEditor.
 */
#include "support/Vst3Host.h"

#include <poll.h>

#include <algorithm>
#include <cstring>

#include "framework/os/Text.h"

using namespace iplug::vst3;

namespace {

// For the time of one call; nobody keeps them.
template <typename Interface>
struct Lent : Interface {
  // Always refuses, and clears the pointer as COM rules ask.
  Result QueryInterface(const Id&, void** object) override {
    *object = nullptr;
    return kNoInterface;
  }
  // There is no counting: the object belongs to the stack of the caller, and a Release must not
  // delete it.
  uint32_t AddRef() override { return 1; }
  uint32_t Release() override { return 1; }
};

// A stream over a vector of the caller. Write always appends, while Read goes on from `place`, so
// one stream serves either saving or restoring.
struct Bytes : Lent<Stream> {
  explicit Bytes(std::vector<uint8_t>& bytes) : bytes(bytes) {}
  Result Read(void* to, int32_t count, int32_t* done) override {
    // Near the end there is less than was asked for: with 10 bytes and place 8, a request for 4
    // gives 2, and the next gives 0. The result is kOk even then, so the reader has to look at
    // `done`.
    const int32_t taken = std::min(count, int32_t(bytes.size() - place));
    std::memcpy(to, bytes.data() + place, size_t(taken));
    place += size_t(taken);
    if (done) *done = taken;
    return kOk;
  }
  Result Write(const void* from, int32_t count, int32_t* done) override {
    const auto* first = static_cast<const uint8_t*>(from);
    bytes.insert(bytes.end(), first, first + count);
    if (done) *done = count;
    return kOk;
  }
  // Without these, a plug-in has to read its state from start to end in one go.
  Result Seek(int64_t, int32_t, int64_t*) override { return kNotImplemented; }
  Result Tell(int64_t*) override { return kNotImplemented; }
  std::vector<uint8_t>& bytes;
  size_t place = 0;
};

struct Queue : Lent<ValueQueue> {
  uint32_t GetParameterId() override { return id; }
  int32_t GetPointCount() override { return int32_t(points.size()); }
  Result GetPoint(int32_t index, int32_t& frame, double& value) override {
    frame = points[size_t(index)].first;
    value = points[size_t(index)].second;
    return kOk;
  }
  // Keeps the order of the calls and doesn't sort, so points have to be added by rising frame. The
  // index it could return is left alone.
  Result AddPoint(int32_t frame, double value, int32_t&) override {
    points.push_back({frame, value});
    return kOk;
  }
  uint32_t id = 0;
  std::vector<std::pair<int, double>> points;
};

struct Changes : Lent<ParameterChanges> {
  int32_t GetParameterCount() override { return int32_t(queues.size()); }
  ValueQueue* GetParameterData(int32_t index) override {
    // Walks the map, so the order is by id. The index must be below the count.
    return &std::next(queues.begin(), index)->second;
  }
  // Asked twice for one id, it returns the same queue. Elements of a std::map stay where they are
  // when others are added, so earlier pointers remain good.
  ValueQueue* AddParameterData(const uint32_t& id, int32_t&) override {
    queues[id].id = id;
    return &queues[id];
  }
  std::map<uint32_t, Queue> queues;
};

struct Events : Lent<EventList> {
  int32_t GetEventCount() override { return int32_t(events.size()); }
  Result GetEvent(int32_t index, Event& event) override {
    event = events[size_t(index)];
    return kOk;
  }
  Result AddEvent(Event& event) override {
    events.push_back(event);
    return kOk;
  }
  std::vector<Event> events;
};

// Bend and pressure are controllers here, too. The value is 0 to 1.
std::pair<int, double> ControllerOf(const iplug::IMidiMsg& message) {
  switch (message.Kind()) {
    case iplug::IMidiMsg::kPitchBend:
      // Two 7-bit halves with the high one in data2: the centre, 64 and 0, is 8192 / 16383, just
      // above 0.5, and 127 with 127 gives exactly 1.
      return {MidiMapping::kPitchBend, (message.data2 * 128 + message.data1) / 16383.0};
    case iplug::IMidiMsg::kChannelPressure:
      // This message has a single data byte, so the value is in data1.
      return {MidiMapping::kPressure, message.data1 / 127.0};
    default:
      return {message.data1, message.data2 / 127.0};
  }
}

// Turns a refusal into an exception with the name of the step that failed.
void Check(bool holds, const char* what) {
  if (!holds) throw std::runtime_error(what);
}

}  // namespace

// ---- Life, in the order in which hosts call ----

Vst3Host::Vst3Host(double sampleRate, const std::string& module)
    : ModuleHost(sampleRate),
      mModule("vst3/" + module + ".vst3/Contents/x86_64-linux/" + module + ".so") {
  // The module wants its own library handle before anything else is called in it, the factory
  // included.
  Check(mModule.Find<bool(void*)>("ModuleEntry")(mModule.Library()), "ModuleEntry refuses");
  mFactory.reset(mModule.Find<iplug::vst3::Factory*()>("GetPluginFactory")());
  ClassInfo info{};
  Check(mFactory->GetClassInfo(0, &info) == kOk, "no class");
  void* made = nullptr;
  Check(mFactory->CreateInstance(&info.id, &iplug::vst3::Component::kId, &made) == kOk,
        "no instance");
  mComponent.reset(static_cast<iplug::vst3::Component*>(made));
  Check(mComponent->Initialize(nullptr) == kOk, "not initialised");
  // Processor and controller are asked of the component itself, so one object has to offer them
  // all. A plug-in with a separate controller class isn't covered.
  mProcessor = Ask<AudioProcessor>(mComponent.get());
  mController = Ask<EditController>(mComponent.get());
  mMapping = Ask<MidiMapping>(mController.get());
  // Set before processing starts, so that edits find a receiver from then on.
  mController->SetComponentHandler(&mLink);
  Connect();
}

void Vst3Host::Connect() {
  for (const Direction direction : {Direction::Input, Direction::Output}) {
    // Each bus counts as stereo: two buses make four channels. Play relies on this when it cuts
    // the channels into pairs.
    const int buses = mComponent->GetBusCount(Media::Audio, direction);
    (direction == Direction::Input ? mInputs : mOutputs) = 2 * buses;
    for (int bus = 0; bus < buses; ++bus) {
      mComponent->ActivateBus(Media::Audio, direction, bus, 1);
    }
  }
  // The setup is only allowed while the component is inactive, and processing can only start when
  // it is active, hence this order. Blocks may have up to 512 frames.
  ProcessSetup setup{0, kFloat, 512, mSampleRate};
  mProcessor->SetupProcessing(setup);
  mComponent->SetActive(1);
  mProcessor->SetProcessing(1);
}

// The plug-in lets go of the editor and the handler while the host's objects still exist. Then
// every interface is released before ModuleExit, because their code lies in the module.
Vst3Host::~Vst3Host() {
  CloseEditor();
  mProcessor->SetProcessing(0);
  mComponent->SetActive(0);
  mController->SetComponentHandler(nullptr);
  mComponent->Terminate();
  mMapping.reset();
  mController.reset();
  mProcessor.reset();
  mComponent.reset();
  mFactory.reset();
  mModule.Find<bool()>("ModuleExit")();
}

// ---- Sound ----

uint32_t Vst3Host::IdOfController(int channel, int controller) {
  uint32_t id = 0;
  const Result found =
      mMapping->GetMidiControllerAssignment(0, int16_t(channel), int16_t(controller), id);
  // UINT32_MAX stands for a controller that the plug-in hasn't mapped.
  return found == kOk ? id : UINT32_MAX;
}

void Vst3Host::Play(Block& block) {
  Changes changes;
  Events events;
  int32_t ignored = 0;
  for (const Move& move : block.moves) {
    const uint32_t id = uint32_t(move.param);
    ValueQueue& queue = *changes.AddParameterData(id, ignored);
    // A jump: without the point before it, the value would move there in a straight line.
    if (move.frame > 0) {
      // A first move starts from the controller's present value, a later one from the last point.
      // From 0.2, a move to 0.8 at frame 100 gives (99, 0.2) and (100, 0.8); one to 0.5 at 300
      // then adds (299, 0.8) and (300, 0.5). The moves have to come by rising frame. At frame 0
      // there is no room for a point before.
      const auto& points = changes.queues[id].points;
      queue.AddPoint(move.frame - 1,
                     points.empty() ? mController->GetParamNormalized(id) : points.back().second,
                     ignored);
    }
    queue.AddPoint(move.frame, move.value, ignored);
  }
  for (const iplug::IMidiMsg& message : block.midi) {
    const int channel = message.Channel();
    Event event{};
    event.frame = message.offset;
    if (message.IsNoteOn()) {
      event.type = Event::kNoteOn;
      // Velocity goes from 0 to 127 into 0 to 1. The -1 says that the note has no id, so its
      // note-off is matched by channel and pitch.
      event.noteOn = {int16_t(channel), message.data1, 0, float(message.data2) / 127, 0, -1};
      events.AddEvent(event);
    } else if (message.IsNoteOff()) {
      event.type = Event::kNoteOff;
      event.noteOff = {int16_t(channel), message.data1, float(message.data2) / 127, -1, 0};
      events.AddEvent(event);
    } else if (message.Kind() == iplug::IMidiMsg::kPolyPressure) {
      event.type = Event::kPolyPressure;
      event.polyPressure = {int16_t(channel), message.data1, float(message.data2) / 127, -1};
      events.AddEvent(event);
    } else {
      // VST3 has no input events for controllers. The plug-in names a parameter for each, and the
      // message becomes a point in that parameter's queue. Without such a parameter it is dropped.
      const auto [controller, value] = ControllerOf(message);
      const uint32_t id = IdOfController(channel, controller);
      if (id != UINT32_MAX) {
        changes.AddParameterData(id, ignored)->AddPoint(message.offset, value, ignored);
      }
    }
  }
  // Cuts the channels into stereo buses. A bus points into the vector it is given, hence the
  // reference: a copy would be gone before Process reads it.
  const auto busesOf = [](std::vector<float*>& channels) {
    std::vector<AudioBus> buses;
    for (size_t c = 0; c < channels.size(); c += 2) buses.push_back({2, 0, {&channels[c]}});
    return buses;
  };
  std::vector<AudioBus> inputs = busesOf(block.inputs), outputs = busesOf(block.outputs);
  ProcessContext context{};
  if (time) {
    context.state = ProcessContext::kTempoValid | ProcessContext::kBeatPositionValid |
                    (time->playing ? ProcessContext::kPlaying : 0);
    context.tempo = time->tempo;
    context.beatPosition = time->beatPosition;
  }
  // All that this points to lives until Process returns. Nothing collects output parameters or
  // events, and without a time the plug-in gets no context at all.
  ProcessData data{.mode = 0,
                   .sampleSize = kFloat,
                   .frames = block.frames,
                   .inputCount = int32_t(inputs.size()),
                   .outputCount = int32_t(outputs.size()),
                   .inputs = inputs.data(),
                   .outputs = outputs.data(),
                   .parameters = &changes,
                   .outputParameters = nullptr,
                   .events = &events,
                   .outputEvents = nullptr,
                   .context = time ? &context : nullptr};
  mProcessor->Process(data);
}

// ---- Parameters and state ----

std::vector<int> Vst3Host::ListParameters() {
  // Its size is also the next index to ask for, and the first index that the controller refuses
  // ends the list.
  std::vector<int> ids;
  ParameterInfo info{};
  while (mController->GetParameterInfo(int(ids.size()), info) == kOk) ids.push_back(int(info.id));
  return ids;
}

ModuleHost::Parameter Vst3Host::Describe(int param) {
  // The controller describes parameters by place, not by id, so the ids are listed once and kept.
  // An unknown id gets the place after the last one, which is refused, and Check throws.
  if (mListed.empty()) mListed = ListParameters();
  const auto place = std::find(mListed.begin(), mListed.end(), param) - mListed.begin();
  ParameterInfo info{};
  Check(mController->GetParameterInfo(int(place), info) == kOk, "no such parameter");
  const double value = mController->GetParamNormalized(info.id);
  Text text{};
  mController->GetParamStringByValue(info.id, value, text);
  return {iplug::WideToUtf8(info.title), iplug::WideToUtf8(text), value,
          (info.flags & ParameterInfo::kIsHidden) != 0};
}

void Vst3Host::Set(int param, double normalised) {
  // Reaches the controller only. Moves in a block are the way to the processor.
  mController->SetParamNormalized(uint32_t(param), normalised);
}

bool Vst3Host::SetByText(int param, const std::string& text) {
  double value = 0;
  // A copy of its own, because the call takes a pointer to text that isn't const.
  std::u16string wide = iplug::Utf8ToWide(text);
  if (mController->GetParamValueByString(uint32_t(param), wide.data(), value) != kOk) return false;
  Set(param, value);
  return true;
}

std::vector<uint8_t> Vst3Host::Save() {
  std::vector<uint8_t> state;
  Bytes stream(state);
  Check(mComponent->GetState(&stream) == kOk, "no state");
  return state;
}

bool Vst3Host::Restore(const std::vector<uint8_t>& state) {
  // Bytes needs a vector it could write to, so the constant state is copied.
  std::vector<uint8_t> copy = state;
  Bytes stream(copy);
  return mComponent->SetState(&stream) == kOk;
}

// ---- What the plug-in asks of the host ----

Result Vst3Host::Link::BeginEdit(uint32_t id) {
  host.begun.push_back(int(id));
  host.Told();
  return kOk;
}
Result Vst3Host::Link::PerformEdit(uint32_t id, double value) {
  // Keeps the latest value for each parameter, while begun and ended keep every call.
  host.moved[int(id)] = value;
  host.Told();
  return kOk;
}
Result Vst3Host::Link::EndEdit(uint32_t id) {
  host.ended.push_back(int(id));
  host.Told();
  return kOk;
}
Result Vst3Host::Link::SetDirty(uint8_t) {
  ++host.changes;
  host.Told();
  return kOk;
}

Result Vst3Host::Loop::RegisterEventHandler(Handler* handler, int32_t file) {
  // One file per handler: registering the same handler again replaces its file.
  files[handler] = file;
  return kOk;
}
Result Vst3Host::Loop::UnregisterEventHandler(Handler* handler) {
  return files.erase(handler) ? kOk : kInvalidArgument;
}
Result Vst3Host::Loop::RegisterTimer(TimerHandler*, uint64_t) { return kNotImplemented; }
Result Vst3Host::Loop::UnregisterTimer(TimerHandler*) { return kNotImplemented; }

Result Vst3Host::Frame::QueryInterface(const Id& id, void** object) {
  // On Linux a plug-in looks for the run loop by asking its frame. The loop is an object of its
  // own, so references to it are counted there.
  return id == RunLoop::kId ? host.mLoop.QueryInterface(id, object)
                            : Own::QueryInterface(id, object);
}
Result Vst3Host::Frame::ResizeView(iplug::vst3::View* view, Rect* size) {
  // Grants the wish in full: the view gets the same rect back through OnSize, after the caller has
  // been told.
  host.wanted = {size->right - size->left, size->bottom - size->top};
  host.Told();
  return host.mView ? view->OnSize(size) : kOk;  // it may be closed by now
}

// ---- The editor ----

View& Vst3Host::View() {
  if (!mView) {
    mView.reset(mController->CreateView(kEditor));
    Check(mView != nullptr, "no editor");
    // Comes before Attached, so that the plug-in can reach the run loop through the frame while it
    // opens its window.
    mView->SetFrame(&mFrame);
  }
  return *mView;
}

// Makes the view if there is none, but doesn't attach it to a window.
ModuleHost::Size Vst3Host::EditorSize() {
  Rect size{};
  return View().GetSize(&size) == kOk ? Size{size.right - size.left, size.bottom - size.top}
                                      : Size{};
}

bool Vst3Host::OpenEditor(uint32_t window) {
  return View().Attached(reinterpret_cast<void*>(uintptr_t(window)), kX11Window) == kOk;
}

void Vst3Host::CloseEditor() {
  // Makes a second call harmless, and the one from the destructor when no editor was made.
  if (!mView) return;
  mView->Removed();
  mView->SetFrame(nullptr);
  mView.reset();
}

void Vst3Host::Idle() {
  // Goes through a copy, because a handler may register or unregister others while it is called.
  // The second look into the real map skips those that have gone meanwhile. The timeout of 0 means
  // that poll never waits.
  for (const auto& [handler, file] : std::map(mLoop.files)) {
    pollfd readable{file, POLLIN, 0};
    if (poll(&readable, 1, 0) > 0 && mLoop.files.contains(handler)) handler->OnFileReadable(file);
  }
}
