/*
 * Translates a VST3 host's calls into calls on one PluginBase and carries its user's edits back to
 * the host. Ids below ParamCount() are the plug-in's parameters; with MIDI input, the MIDI
 * controllers follow, and MidiIndex tells the two apart. SetupProcessing keeps the sample rate
 * that SetActive later resets the runner with, so it has to come first. Edits leave through
 * TellHost in lambdas that hold the shared Listener instead of this object, and
 * SetComponentHandler changes the handlers it points to. The Listener also remembers the held
 * parameter, which lets SetParamNormalized ignore what the host sends back meanwhile.
 */
#include "framework/modules/Vst3Plugin.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <set>

#include "framework/modules/HostText.h"
#include "framework/modules/Vst3View.h"

namespace iplug::vst3 {

Vst3Plugin::Vst3Plugin(Object* moduleHost)
    : mModuleHost(Keep(moduleHost)),
      mPlugin(Parts().makePlugin({Deliverable::Vst3, this})),
      mEditor(*mPlugin),
      mRunner(*mPlugin) {
  for (const Direction direction : {Direction::Input, Direction::Output}) {
    const bool input = direction == Direction::Input;
    // Atomics can't be moved, so a vector of them can't be resized: a new one of the right size
    // replaces it. Its flags start as false, until ActivateBus.
    Active(direction) = std::vector<std::atomic<bool>>(mPlugin->Config().Buses(input).size());
  }
  for (int i = 0; i < MidiParam::kCount; ++i) mMidiValues[size_t(i)] = MidiParam(i).Default();
  // Up to this many moves can be added without allocating.
  mControllers.reserve(4096);

  // The plug-in puts its important parameters in front, the loop appends the others in their own
  // order. Of four parameters with 2 and 0 important, the list becomes 2, 0, 1, 3.
  // GetParameterInfo needs an entry for each index below ParamCount().
  mPlugin->OnHostRequestingImportantParameters(mPlugin->ParamCount(), mListed);
  const std::set<int> important(mListed.begin(), mListed.end());
  for (int param = 0; param < mPlugin->ParamCount(); ++param) {
    if (!important.contains(param)) mListed.push_back(param);
  }
}

// ---- Life ----

Result Vst3Plugin::QueryInterface(const Id& id, void** object) {
  // Component and controller both have this base.
  return Shared::QueryInterface(id == Part::kId ? Component::kId : id, object);
}

void Vst3Plugin::Delete() {
  // Empties the Listener first: a call still waiting in TellHost then finds null instead of a
  // handler about to be released.
  SetComponentHandler(nullptr);
  // A local, so it outlasts the object and lets go only after the destructor has run.
  const auto hold = UiLoop::Get().Hold();  // no tick meets it half gone
  delete this;
}

Result Vst3Plugin::Initialize(Object* context) {
  mLoop.Take(context);
  mLoop.Take(mModuleHost.get());
  return kOk;
}

Result Vst3Plugin::Terminate() {
  // The editor closes while the host's loop is still lent to us, and the handler goes last.
  mEditor.Close();
  mLoop.Return();
  SetComponentHandler(nullptr);
  return kOk;
}

Result Vst3Plugin::Save(Stream& to) {
  std::vector<uint8_t> bytes;
  if (!SaveState(*mPlugin, bytes)) return kInternalError;
  for (size_t at = 0; at < bytes.size();) {
    int32_t done = 0;
    // A stream may take less than it is offered: of 10000 bytes it takes 4096, and the next turn
    // offers the other 5904. One that says kOk but takes nothing would keep us here forever, so
    // that counts as failure.
    const Result result = to.Write(&bytes[at], int32_t(bytes.size() - at), &done);
    if (result != kOk || done <= 0) return kInternalError;
    at += size_t(done);
  }
  return kOk;
}

Result Vst3Plugin::Load(Stream& from) {
  std::vector<uint8_t> bytes;
  uint8_t part[1 << 14];
  // At the end some hosts say kOk, some don't: what counts is that nothing came.
  for (int32_t done = 0; from.Read(part, sizeof part, &done), done > 0; done = 0) {
    // `done` is back at 0 before each read, so a host that leaves it alone at the end also stops
    // the loop.
    bytes.insert(bytes.end(), part, part + done);
  }
  return LoadState(*mPlugin, bytes.data(), bytes.size()) ? kOk : kNo;
}

// ---- Buses ----

int32_t Vst3Plugin::GetBusCount(Media media, Direction direction) {
  // The direction becomes an index into an array of two, so other numbers from the host must stop
  // here. They have no buses, which makes the callers' range checks refuse them too.
  const bool known = direction == Direction::Input || direction == Direction::Output;
  if (media == Media::Audio && known) return int32_t(Active(direction).size());
  // The condition is the count: one event input with MIDI, otherwise none.
  return media == Media::Events && direction == Direction::Input && mPlugin->Config().midiIn;
}

bool Vst3Plugin::IsMono(Direction direction, int bus) const {
  return mMonoInput && direction == Direction::Input && bus == 0;
}

Result Vst3Plugin::GetBusInfo(Media media, Direction direction, int32_t bus, BusInfo& info) {
  const int buses = GetBusCount(media, direction);
  if (bus < 0 || bus >= buses) return kInvalidArgument;
  info = {};
  info.media = media;
  info.direction = direction;
  info.type = bus == 0 ? BusInfo::kMain : BusInfo::kAuxiliary;
  info.flags = bus == 0 ? BusInfo::kDefaultActive : 0;
  std::string name = "MIDI";
  if (media == Media::Audio) {
    info.channels = IsMono(direction, bus) ? 1 : kSides;
    mPlugin->GetBusName(direction == Direction::Input, bus, buses, name);
  } else {
    info.channels = MidiParam::kChannels;
  }
  WriteText(name, info.name);
  return kOk;
}

Result Vst3Plugin::ActivateBus(Media media, Direction direction, int32_t bus, uint8_t on) {
  if (bus < 0 || bus >= GetBusCount(media, direction)) return kInvalidArgument;
  // Only audio buses have a flag. Switching the MIDI bus is accepted and changes nothing.
  if (media == Media::Audio) Active(direction)[size_t(bus)] = on;
  return kOk;
}

Result Vst3Plugin::SetBusArrangements(Speakers* inputs, int32_t inputCount, Speakers* outputs,
                                      int32_t outputCount) {
  if (inputCount != GetBusCount(Media::Audio, Direction::Input) ||
      outputCount != GetBusCount(Media::Audio, Direction::Output)) {
    return kNo;
  }
  const auto isStereo = [](Speakers speakers) { return speakers == kStereoSpeakers; };
  // Only the first input may be mono. As a number, `mono` is 0 or 1, so `inputs + mono` skips that
  // bus: for mono, stereo the check for stereo starts at the second.
  const bool mono = inputCount > 0 && inputs[0] == kMonoSpeaker;
  if (!std::all_of(inputs + mono, inputs + inputCount, isStereo) ||
      !std::all_of(outputs, outputs + outputCount, isStereo)) {
    return kNo;
  }
  // Set only once the whole wish is accepted: after kNo the former arrangement still holds.
  mMonoInput = mono;
  return kOk;
}

Result Vst3Plugin::GetBusArrangement(Direction direction, int32_t bus, Speakers& speakers) {
  if (bus < 0 || bus >= GetBusCount(Media::Audio, direction)) return kInvalidArgument;
  speakers = IsMono(direction, bus) ? kMonoSpeaker : kStereoSpeakers;
  return kOk;
}

// ---- Sound ----

Result Vst3Plugin::CanProcessSampleSize(int32_t size) {
  return size == kFloat || size == kDouble ? kOk : kNo;
}

uint32_t Vst3Plugin::GetProcessContextRequirements() {
  return kBeatPosition | kTempo | kTimeSignature | kTransport;
}

Result Vst3Plugin::SetupProcessing(ProcessSetup& setup) {
  // Written this way round, it refuses NaN as well as zero and negative rates.
  if (!(setup.sampleRate > 0)) return kInvalidArgument;
  mSetup = setup;
  return kOk;
}

Result Vst3Plugin::SetActive(uint8_t on) {
  if (on) mRunner.Reset(mSetup.sampleRate);
  return kOk;
}

// ---- Parameters ----

int Vst3Plugin::MidiIndex(uint32_t id) {
  // With 10 parameters, id 12 is controller 2, while 9 gives -1. Compared unsigned, ids too large
  // for an int fall outside as well.
  const bool isOne = id >= uint32_t(mPlugin->ParamCount()) && id < uint32_t(GetParameterCount());
  return isOne ? int(id) - mPlugin->ParamCount() : -1;
}

int32_t Vst3Plugin::GetParameterCount() {
  return mPlugin->ParamCount() + (mPlugin->Config().midiIn ? MidiParam::kCount : 0);
}

namespace {

void Describe(const IParam& param, int index, ParameterInfo& info) {
  const std::string name = ParameterName(param, index);
  WriteText(name, info.title);
  WriteText(name, info.shortTitle);
  WriteText(param.Label(), info.unit);
  const bool smooth = param.Kind() == IParam::Type::Double;
  // Counts the steps between values, not the values: a list from 0 to 3 has 3, a switch from 0 to
  // 1 has 1.
  info.steps = smooth ? 0 : int32_t(std::lround(param.Max() - param.Min()));
  info.defaultValue = param.DefaultNormalized();
  info.flags = (param.CanAutomate() ? ParameterInfo::kCanAutomate : 0) |
               (param.Kind() == IParam::Type::Enum ? ParameterInfo::kIsList : 0);
  // Replaces the flags instead of adding to them: a parameter without a name can't be automated
  // either.
  if (param.Name().empty()) info.flags = ParameterInfo::kIsHidden;
}

}  // namespace

Result Vst3Plugin::GetParameterInfo(int32_t index, ParameterInfo& info) {
  if (index < 0 || index >= GetParameterCount()) return kInvalidArgument;
  info = {};
  // From a place in the host's list to an id. If mListed is 2, 0, 1, index 0 is parameter 2; index
  // 3 is past the plug-in's own and is itself the id of the first controller.
  info.id = uint32_t(index < mPlugin->ParamCount() ? mListed[size_t(index)] : index);
  if (const IParam* param = mPlugin->GetParam(int(info.id))) {
    Describe(*param, int(info.id), info);
  } else {
    const MidiParam midi(MidiIndex(info.id));
    WriteText(midi.Name(), info.title);
    info.defaultValue = midi.Default();
    info.flags = ParameterInfo::kIsHidden;
  }
  return kOk;
}

Result Vst3Plugin::GetParamStringByValue(uint32_t id, double value, Text text) {
  const IParam* param = mPlugin->GetParam(int(id));
  if (!param && MidiIndex(id) < 0) return kInvalidArgument;
  // Controllers read as in MIDI: 0.5 becomes 63.5, shown as 64.
  const std::string shown =
      param ? param->Display(param->Plain(value)) : std::to_string(std::lround(value * 127));
  // As an argument, `text` is a mere pointer, so the room of 128 units has to be passed along.
  WriteText(shown, text, std::size(Text{}));
  return kOk;
}

Result Vst3Plugin::GetParamValueByString(uint32_t id, char16_t* text, double& value) {
  const IParam* param = mPlugin->GetParam(int(id));
  // A null text, a controller's id and a text that the parameter can't read all end in kNo, with
  // `value` untouched.
  const auto plain = param && text ? param->FromText(WideToUtf8(text)) : std::nullopt;
  if (!plain) return kNo;
  value = param->Normalize(*plain);
  return kOk;
}

double Vst3Plugin::NormalizedParamToPlain(uint32_t id, double value) {
  const IParam* param = mPlugin->GetParam(int(id));
  // Controllers have no plain range of their own; their value passes unchanged, here and on the
  // way back.
  return param ? param->Plain(value) : value;
}

double Vst3Plugin::PlainParamToNormalized(uint32_t id, double plain) {
  const IParam* param = mPlugin->GetParam(int(id));
  return param ? param->Normalize(plain) : plain;
}

double Vst3Plugin::GetParamNormalized(uint32_t id) {
  if (const IParam* param = mPlugin->GetParam(int(id))) return param->OwnNormalized();
  const int midi = MidiIndex(id);
  return midi >= 0 ? mMidiValues[size_t(midi)].load() : 0;
}

// The same value also comes with a block. Until then the editor shows it, and a host that doesn't
// play sees it too.
Result Vst3Plugin::SetParamNormalized(uint32_t id, double value) {
  if (mPlugin->GetParam(int(id))) {
    if (!IsEcho(int(id), value)) mPlugin->HostSetParameter(int(id), value);
    return kOk;
  }
  const int midi = MidiIndex(id);
  if (midi < 0) return kInvalidArgument;
  mMidiValues[size_t(midi)] = value;
  return kOk;
}

// What the user turns comes back from the host, later: it must not pull the knob out of the hand.
bool Vst3Plugin::IsEcho(int param, double value) const {
  // The caller has checked that the parameter exists. While it is held, even a different value
  // from the host is dropped.
  return mListener->heldParam == param || IsSameValue(*mPlugin->GetParam(param), value);
}

Result Vst3Plugin::GetMidiControllerAssignment(int32_t bus, int16_t channel, int16_t controller,
                                               uint32_t& id) {
  const int index = MidiParam::IndexOf(channel, controller);
  if (bus != 0 || index < 0 || !mPlugin->Config().midiIn) return kNo;
  // The reverse of MidiIndex: with 10 parameters, controller 5 gets id 15.
  id = uint32_t(mPlugin->ParamCount() + index);
  return kOk;
}

// ---- Editor ----

Result Vst3Plugin::SetComponentHandler(ComponentHandler* handler) {
  // The new handlers are held before the Listener shows them, and the swap leaves the old ones in
  // the locals. Those are released on return, when the Listener no longer points to them. Null
  // clears both.
  Kept<ComponentHandler> next = Keep(handler);
  Kept<ComponentHandler2> second = Ask<ComponentHandler2>(handler);
  mListener->handler = next.get();
  mListener->second = second.get();
  mHandler.swap(next);
  mSecondHandler.swap(second);
  return kOk;
}

View* Vst3Plugin::CreateView(const char* name) {
  const bool wanted = name && !std::strcmp(name, kEditor) && Parts().config.hasEditor;
  return wanted ? new Vst3View(*this) : nullptr;
}

void Vst3Plugin::BeginEdit(int param) {
  TellHost([listener = mListener, param] {
    // Set in the same task as the call and before it, so that a value the host sends back from
    // within BeginEdit already counts as an echo.
    listener->heldParam = param;
    if (ComponentHandler* handler = listener->handler) handler->BeginEdit(uint32_t(param));
  });
}

void Vst3Plugin::PerformEdit(int param, double normalised) {
  TellHost([listener = mListener, param, normalised] {
    if (ComponentHandler* handler = listener->handler)
      handler->PerformEdit(uint32_t(param), normalised);
  });
}

void Vst3Plugin::EndEdit(int param) {
  TellHost([listener = mListener, param] {
    if (ComponentHandler* handler = listener->handler) handler->EndEdit(uint32_t(param));
    // Only after the host's EndEdit has returned: what it sends back during that call is still
    // ignored.
    listener->heldParam = -1;
  });
}

void Vst3Plugin::ParametersChanged() {
  TellHost([listener = mListener] {
    constexpr int32_t kAll = ComponentHandler::kValuesChanged | ComponentHandler::kNamesChanged;
    if (ComponentHandler* handler = listener->handler) handler->RestartComponent(kAll);
  });
  // New values also mean that the project needs saving.
  StateChanged();
}

void Vst3Plugin::StateChanged() {
  TellHost([listener = mListener] {
    // Null if the host's handler lacks this interface; the change then goes unreported.
    if (ComponentHandler2* handler = listener->second) handler->SetDirty(1);
  });
}

bool Vst3Plugin::RequestResize(int width, int height) {
  // Without an open view there is nobody to ask, and the answer is false.
  return openView && mEditor.AskForSize([&] { return openView->AskFor(width, height); });
}

}  // namespace iplug::vst3
