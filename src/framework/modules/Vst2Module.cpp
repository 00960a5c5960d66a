// The plug-in as a VST2 module: one function makes an instance, whose Answer gets most calls.
#include <algorithm>
#include <atomic>
#include <cstring>
#include <utility>

#include "framework/core/BlockRunner.h"
#include "framework/modules/EditorSize.h"
#include "framework/modules/HostText.h"
#include "framework/modules/HostedEditor.h"
#include "framework/modules/ModuleParts.h"
#include "framework/modules/Vst2Interface.h"

namespace iplug::vst2 {

namespace {

// The host's end of an instance. What the user does may still wait to be told, or be under way on
// another thread, when the instance ends.
struct HostEnd {
  int64_t Ask(Request request, int index = 0, int64_t value = 0, float number = 0) {
    return isClosed ? 0 : call(&effect, request, index, value, nullptr, number);
  }
  std::string Name() {
    char name[256] = "";
    call(&effect, kGetHostName, 0, 0, name, 0);
    return name;
  }

  Call* const call;
  Effect effect{};
  std::atomic<bool> isClosed{false};
  std::atomic<int> heldParam{-1};     // which the user is turning
  std::atomic<bool> hasEdits{false};  // it heard of one since it last saved
};

class Vst2Plugin : private HostLink {
 public:
  explicit Vst2Plugin(Call* host);
  Effect* Table() { return &mEffect; }

 private:
  struct Arguments {
    int32_t index;
    int64_t value;
    void* pointer;
    float number;
  };

  void SetFunctions();
  void SetNumbers();
  static Vst2Plugin& Of(Effect* effect) { return *static_cast<Vst2Plugin*>(effect->plugin); }

  // ---- What the host asks, by theme ----
  int64_t Answer(int32_t question, const Arguments& given);
  int64_t AnswerForEditor(int32_t question, void* pointer);
  int64_t AnswerForParameter(int32_t question, int param, void* text);
  int64_t AnswerForProgram(int32_t question, int program, char* text);
  int64_t AnswerForPlugin(int32_t question, const Arguments& given);
  int64_t Delete();
  int64_t Save(void** bytes);
  int64_t SetByText(int param, const char* text);
  int64_t DescribePin(bool input, int channel, Pin& pin);

  // ---- Sound ----
  void Start();
  void TakeParameter(int param, float normalised);
  int64_t TakeEvents(const EventList& events);
  template <typename Sample>
  void Process(Sample** inputs, Sample** outputs, int frames);
  bool ReadTime(HostTime& time);

  // ---- HostLink ----
  void BeginEdit(int param) override {
    TellHost([host = mHost, param] {
      host->heldParam = param;
      host->Ask(kBeginEdit, param);
    });
  }
  void PerformEdit(int param, double normalised) override {
    mHost->hasEdits = true;
    mKnown[size_t(param)] = float(normalised);
    TellHost(
        [host = mHost, param, normalised] { host->Ask(kAutomate, param, 0, float(normalised)); });
  }
  void EndEdit(int param) override {
    TellHost([host = mHost, param] {
      host->Ask(kEndEdit, param);
      host->heldParam = -1;
    });
  }
  void ParametersChanged() override {
    TellHost([host = mHost] { host->Ask(kUpdateDisplay); });
    // Only those that moved: its sound stops while it hears of thousands.
    for (int i = 0; mHostSavesMoves && mPlugin->GetParam(i); ++i) {
      const IParam& param = *mPlugin->GetParam(i);
      if (!IsSameValue(param, mKnown[size_t(i)])) PerformEdit(i, param.OwnNormalized());
    }
    StateChanged();
  }
  // Some hosts save only after an edit, and the format knows no other change: a parameter that does
  // nothing gets the value that it has.
  void StateChanged() override {
    if (mHost->hasEdits) return;
    const std::span<IParam> params = mPlugin->Params();
    // One without a name may still switch something; a row of them doesn't.
    const auto idle = std::adjacent_find(
        params.begin(), params.end(),
        [](const IParam& a, const IParam& b) { return a.Name().empty() && b.Name().empty(); });
    if (idle != params.end()) PerformEdit(int(idle - params.begin()), idle->OwnNormalized());
  }
  bool RequestResize(int width, int height) override {
    return mEditor.AskForSize([&] { return mHost->Ask(kResizeEditor, width, height) != 0; });
  }

  const std::shared_ptr<HostEnd> mHost;
  Effect& mEffect = mHost->effect;
  const std::unique_ptr<PluginBase> mPlugin;
  HostedEditor mEditor{*mPlugin};
  bool mHostSavesMoves = false;            // while the editor is open, and no other values
  std::vector<std::atomic<float>> mKnown;  // values that the host has set or heard of; any thread
  BlockRunner mRunner;
  float mSampleRate = 44100;
  bool mStarted = false;
  std::string mProgram = "Empty";
  std::vector<std::string> mParamNames;  // of an effect: see below
  std::vector<uint8_t> mState;           // the host reads it after the call
  Rect mEditorSize{};                    // likewise
};

Vst2Plugin::Vst2Plugin(Call* host)
    : mHost(new HostEnd{host}),
      mPlugin(Parts().makePlugin({Deliverable::Vst2, this})),
      mKnown(mPlugin->Params().size()),
      mRunner(*mPlugin) {
  // Hosts that save the values of effects under these names don't find them when they change.
  for (int i = 0; !mPlugin->Config().instrument && mPlugin->GetParam(i); ++i) {
    mParamNames.push_back(ParameterName(*mPlugin->GetParam(i), i));
  }
  SetFunctions();
  SetNumbers();
}

void Vst2Plugin::SetFunctions() {
  mEffect.plugin = this;
  mEffect.ask = [](Effect* effect, int32_t question, int32_t index, int64_t value, void* pointer,
                   float number) {
    return Of(effect).Answer(question, {index, value, pointer, number});
  };
  mEffect.setParameter = [](Effect* effect, int32_t param, float normalised) {
    Of(effect).TakeParameter(param, normalised);
  };
  mEffect.getParameter = [](Effect* effect, int32_t index) {
    const IParam* param = Of(effect).mPlugin->GetParam(index);
    return param ? float(param->OwnNormalized()) : 0;
  };
  mEffect.process = [](Effect* effect, float** inputs, float** outputs, int32_t frames) {
    Of(effect).Process(inputs, outputs, frames);
  };
  mEffect.processDoubles = [](Effect* effect, double** inputs, double** outputs, int32_t frames) {
    Of(effect).Process(inputs, outputs, frames);
  };
  mEffect.add = mEffect.process;  // hosts that know no other are gone
}

void Vst2Plugin::SetNumbers() {
  const PluginConfig& config = mPlugin->Config();
  mEffect.magic = Effect::kMagic;
  mEffect.programs = 1;
  mEffect.parameters = config.parameters;
  mEffect.inputs = config.ChannelCount(true);
  mEffect.outputs = config.ChannelCount(false);
  mEffect.latency = config.latency;
  mEffect.one = 1;
  mEffect.id = int32_t(config.pluginCode);
  mEffect.version = int32_t(config.version);
  mEffect.flags = Effect::kReplaces | Effect::kReplacesDoubles | Effect::kStateIsBytes |
                  (Parts().config.hasEditor ? Effect::kHasEditor : 0) |
                  (config.instrument ? Effect::kIsInstrument : 0);
}

// ---- What the host asks ----

int64_t Vst2Plugin::Answer(int32_t question, const Arguments& given) {
  switch (question) {
    case kClose:
      return Delete();
    case kSetSampleRate:
      if (std::exchange(mSampleRate, given.number) != given.number && mStarted) Start();
      return 0;
    case kSwitch:
      if (given.value) Start();
      return 0;
    case kTakeEvents:
      return given.pointer ? TakeEvents(*static_cast<const EventList*>(given.pointer)) : 0;
    case kGetState:
      return Save(static_cast<void**>(given.pointer));
    case kSetState:
      return given.pointer && given.value > 0 &&
             LoadState(*mPlugin, given.pointer, size_t(given.value));
    case kGetEditorSize:
    case kOpenEditor:
    case kCloseEditor:
    case kIdle:
      return AnswerForEditor(question, given.pointer);
    case kGetParamName:
    case kGetParamLabel:
    case kGetParamDisplay:
    case kCanAutomate:
    case kSetParamByText:
      return AnswerForParameter(question, given.index, given.pointer);
    case kSetProgramName:
    case kGetProgramName:
    case kGetProgramNameAt:
      return AnswerForProgram(question, given.index, static_cast<char*>(given.pointer));
    default:
      return AnswerForPlugin(question, given);
  }
}

int64_t Vst2Plugin::Delete() {
  mEditor.Close();
  mHost->isClosed = true;
  const auto hold = UiLoop::Get().Hold();  // no tick meets it half gone
  delete this;
  return 0;
}

int64_t Vst2Plugin::Save(void** bytes) {
  if (!SaveState(*mPlugin, mState)) return 0;
  mHost->hasEdits = false;
  *bytes = mState.data();
  return int64_t(mState.size());
}

int64_t Vst2Plugin::AnswerForEditor(int32_t question, void* pointer) {
  switch (question) {
    case kGetEditorSize: {
      const igraphics::PixelSize size = EditorSize(*mPlugin);
      mEditorSize = {0, 0, int16_t(size.height), int16_t(size.width)};
      *static_cast<Rect**>(pointer) = &mEditorSize;
      return 1;
    }
    case kOpenEditor:
      mHostSavesMoves = mHost->Name() == "Audacity";
      return mEditor.Open(pointer);
    case kCloseEditor:
      mEditor.Close();
      return 0;
    default:
      UiLoop::Get().Idle();
      return 0;
  }
}

int64_t Vst2Plugin::AnswerForParameter(int32_t question, int index, void* pointer) {
  const IParam* param = mPlugin->GetParam(index);
  if (!param) return 0;
  char* text = static_cast<char*>(pointer);
  switch (question) {
    case kGetParamName:
      WriteText(mParamNames.empty() ? ParameterName(*param, index) : mParamNames[size_t(index)],
                text, kShortText);
      return 0;
    case kGetParamLabel:
      WriteText(param->Label(), text, kShortText);
      return 0;
    case kGetParamDisplay:
      WriteText(param->Display(param->OwnValue()), text, kShortText);
      return 0;
    case kCanAutomate:
      return param->CanAutomate() && !param->Name().empty();
    default:
      return SetByText(index, text);
  }
}

int64_t Vst2Plugin::SetByText(int index, const char* text) {
  if (!text) return 1;
  const IParam& param = *mPlugin->GetParam(index);
  const auto plain = param.FromText(text);
  if (plain) mPlugin->HostSetParameter(index, param.Normalize(*plain));
  return plain.has_value();
}

// There is only one, which the host may name.
int64_t Vst2Plugin::AnswerForProgram(int32_t question, int program, char* text) {
  if (question == kSetProgramName) {
    mProgram = text;
    return 0;
  }
  if (question == kGetProgramNameAt && program != 0) return 0;
  WriteText(mProgram, text, kShortText);
  return question == kGetProgramNameAt;
}

int64_t CanDo(std::string_view ability, const PluginConfig& config) {
  constexpr int kYes = 1, kUnknown = 0, kNo = -1;
  if (ability == "receiveVstTimeInfo") return kYes;
  const bool isMidi = ability == "receiveVstEvents" || ability == "receiveVstMidiEvent";
  if (!isMidi) return kUnknown;
  return config.midiIn ? kYes : kNo;
}

int64_t Vst2Plugin::AnswerForPlugin(int32_t question, const Arguments& given) {
  const PluginConfig& config = mPlugin->Config();
  char* text = static_cast<char*>(given.pointer);
  const auto tell = [text](const std::string& answer) {
    WriteText(answer, text, kLongText);
    return 1;
  };
  switch (question) {
    case kGetEffectName:
      return tell(config.name);
    case kGetProduct:
      return tell(config.product);
    case kGetMaker:
      return tell(config.maker);
    case kGetMakerVersion:
      return config.version;
    case kGetInterfaceVersion:
      return kVersion;
    case kGetCategory:
      return config.instrument ? kInstrument : kEffect;
    case kCanDo:
      return CanDo(text ? text : "", config);
    case kSetPrecision:
      return 1;
    case kDescribeInput:
    case kDescribeOutput:
      return DescribePin(question == kDescribeInput, given.index,
                         *static_cast<Pin*>(given.pointer));
    default:
      return 0;
  }
}

int64_t Vst2Plugin::DescribePin(bool input, int channel, Pin& pin) {
  const int buses = int(mPlugin->Config().Buses(input).size());
  if (channel < 0 || channel >= 2 * buses) return 0;
  std::string name;
  mPlugin->GetBusName(input, channel / 2, buses, name);
  pin = {};
  WriteText(name + (channel % 2 ? " R" : " L"), pin.name);
  WriteText(name, pin.shortName);
  return 1;
}

// ---- Sound ----

void Vst2Plugin::Start() {
  mStarted = true;
  mRunner.Reset(mSampleRate);
}

// What the user turns comes back from the host: it must not pull the knob out of the hand.
void Vst2Plugin::TakeParameter(int index, float normalised) {
  const IParam* param = mPlugin->GetParam(index);
  if (!param) return;
  mKnown[size_t(index)] = normalised;
  if (mHost->heldParam == index || IsSameValue(*param, normalised)) return;
  mPlugin->HostSetParameter(index, normalised);
}

int64_t Vst2Plugin::TakeEvents(const EventList& events) {
  for (const Event* event : events) {
    if (event->type != Event::kMidi) continue;
    const uint8_t* bytes = static_cast<const MidiEvent*>(event)->bytes;
    mRunner.Add({event->frame, bytes[0], bytes[1], bytes[2]});
  }
  return 1;
}

template <typename Sample>
void Vst2Plugin::Process(Sample** inputs, Sample** outputs, int frames) {
  if (!mStarted) Start();  // some hosts never switch it on
  mPlugin->SetHostWaits(mHost->Ask(kGetProcessLevel) == kOffline);
  HostTime time;
  const bool hasTime = ReadTime(time);
  mRunner.Run(
      frames, hasTime ? &time : nullptr,
      [inputs](int channel) -> const Sample* { return inputs ? inputs[channel] : nullptr; },
      [outputs](int channel) { return outputs[channel]; });
}

// False: the host tells no time.
bool Vst2Plugin::ReadTime(HostTime& time) {
  constexpr int kWanted = Time::kBeatPositionValid | Time::kTempoValid | Time::kTimeSignatureValid;
  const auto* told = reinterpret_cast<const Time*>(mHost->Ask(kGetTime, 0, kWanted));
  if (!told) return false;
  if (told->flags & Time::kTempoValid) time.tempo = told->tempo;
  if (told->flags & Time::kBeatPositionValid) time.beatPosition = told->beatPosition;
  if (told->flags & Time::kTimeSignatureValid) {
    time.numerator = told->numerator;
    time.denominator = told->denominator;
  }
  time.playing = told->flags & Time::kPlaying;
  return true;
}

// ---- The module ----

Effect* Make(Call* host) {
  if (!host || !host(nullptr, kGetHostVersion, 0, 0, nullptr, 0)) return nullptr;
  return MakeInstance([host] { return (new Vst2Plugin(host))->Table(); });
}

}  // namespace

}  // namespace iplug::vst2

#define EXPORT extern "C" __attribute__((visibility("default")))

EXPORT iplug::vst2::Effect* VSTPluginMain(iplug::vst2::Call* host) {
  return iplug::vst2::Make(host);
}
// Old hosts look for `main`, which C++ keeps for programs.
EXPORT iplug::vst2::Effect* OldMain(iplug::vst2::Call* host) __asm__("main");
iplug::vst2::Effect* OldMain(iplug::vst2::Call* host) { return iplug::vst2::Make(host); }
