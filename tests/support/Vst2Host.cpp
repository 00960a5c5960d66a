/*
 * Plays the host for a VST2 module. What the host wants goes through Ask, or through the function
 * pointers of the effect for sound and parameters. What the plug-in wants arrives in Answer, which
 * finds its host through the effect and records edits, size wishes and changes there. Play hands
 * over events, parameter values and the time before it has the block processed.
 */
#include "support/Vst2Host.h"

#include <cstring>

using namespace iplug::vst2;

// Sample rate and block size are told while the plug-in is still off, and switching it on comes
// last. The rate travels as the float, the block size as the value.
Vst2Host::Vst2Host(double sampleRate, const std::string& module)
    : ModuleHost(sampleRate),
      mModule("vst/" + module + ".so"),
      mEffect(mModule.Find<Effect*(Call*)>("VSTPluginMain")(&Answer)) {
  if (!mEffect || mEffect->magic != Effect::kMagic) throw std::runtime_error("no VST2 plug-in");
  mModule.Find<Effect*(Call*)>("main");
  mEffect->host = this;
  mInputs = mEffect->inputs;
  mOutputs = mEffect->outputs;
  Ask(kSetSampleRate, 0, 0, nullptr, float(sampleRate));
  Ask(kSetBlockSize, 0, 512);
  Ask(kSwitch, 0, 1);
}

// Off before closed, and nothing may use the effect after kClose. The module itself is unloaded
// later, with the members.
Vst2Host::~Vst2Host() {
  Ask(kSwitch, 0, 0);
  Ask(kClose);
}

int64_t Vst2Host::Ask(Question question, int index, int64_t value, void* pointer, float number) {
  return mEffect->ask(mEffect, question, index, value, pointer, number);
}

int64_t Vst2Host::Answer(Effect* effect, int32_t request, int32_t index, int64_t value,
                         void* pointer, float number) {
  Vst2Host* host = effect ? static_cast<Vst2Host*>(effect->host) : nullptr;
  // Answered before the host is looked up: a plug-in can ask this while it is being made, when the
  // constructor hasn't set effect->host yet.
  if (request == kGetHostVersion) return kVersion;
  if (!host) return 0;
  switch (request) {
    case kGetTime:
      // Zero tells the plug-in that there is no time. Otherwise it gets the address of a member,
      // which stays valid after this call.
      return host->time ? reinterpret_cast<int64_t>(&host->mTime) : 0;
    case kBeginEdit:
      host->begun.push_back(index);
      host->Told();
      return 1;
    case kAutomate:
      host->moved[index] = number;
      host->Told();
      return 0;
    case kEndEdit:
      host->ended.push_back(index);
      host->Told();
      return 1;
    case kGetHostName:
      std::strcpy(static_cast<char*>(pointer), host->name.c_str());
      return 1;
    case kUpdateDisplay:
      ++host->changes;
      return 0;
    case kResizeEditor:
      // The width comes as the index and the height as the value.
      host->wanted = {index, int(value)};
      host->Told();
      return 1;
    default:
      return 0;
  }
}

void Vst2Host::Play(Block& block) {
  // The plug-in gets one address and finds the event pointers behind the head, so both lie in one
  // struct.
  struct {
    EventList head;
    Event* events[1024];
  } list{};
  // Has its full size from the start, because the list points at its elements and growth would
  // move them.
  std::vector<MidiEvent> events(block.midi.size());
  for (size_t i = 0; i < events.size(); ++i) {
    const iplug::IMidiMsg& message = block.midi[i];
    events[i].type = Event::kMidi;
    events[i].frame = message.offset;
    events[i].bytes[0] = message.status;
    events[i].bytes[1] = message.data1;
    events[i].bytes[2] = message.data2;
    list.events[i] = &events[i];
  }
  list.head.count = int32_t(events.size());
  if (!events.empty()) Ask(kTakeEvents, 0, 0, &list);
  // VST2 has no frame for a parameter change, so each move holds from the start of the block and
  // move.frame goes unused.
  for (const Move& move : block.moves) Set(move.param, move.value);
  // Filled in before processing, since the plug-in asks for it with kGetTime while it processes.
  if (time) {
    mTime.tempo = time->tempo;
    mTime.beatPosition = time->beatPosition;
    mTime.flags =
        Time::kTempoValid | Time::kBeatPositionValid | (time->playing ? Time::kPlaying : 0);
  }
  mEffect->process(mEffect, block.inputs.data(), block.outputs.data(), block.frames);
}

ModuleHost::Parameter Vst2Host::Describe(int param) {
  // Empty at first, so a question without an answer gives an empty text.
  char name[kShortText] = "", text[kShortText] = "";
  Ask(kGetParamName, param, 0, name);
  Ask(kGetParamDisplay, param, 0, text);
  return {name, text, mEffect->getParameter(mEffect, param)};
}

void Vst2Host::Set(int param, double normalised) {
  mEffect->setParameter(mEffect, param, float(normalised));
}

bool Vst2Host::SetByText(int param, const std::string& text) {
  return Ask(kSetParamByText, param, 0, const_cast<char*>(text.c_str()));
}

std::vector<uint8_t> Vst2Host::Save() {
  // The plug-in sets the pointer to memory of its own and returns the size. The bytes are copied
  // before anything else is asked of it.
  const uint8_t* bytes = nullptr;
  const int64_t size = Ask(kGetState, 0, 0, &bytes);
  return {bytes, bytes + size};
}

bool Vst2Host::Restore(const std::vector<uint8_t>& state) {
  return Ask(kSetState, 0, int64_t(state.size()), const_cast<uint8_t*>(state.data()));
}

ModuleHost::Size Vst2Host::EditorSize() {
  const Rect* size = nullptr;
  // The rect belongs to the plug-in. No answer or no rect gives the size {}.
  if (!Ask(kGetEditorSize, 0, 0, &size) || !size) return {};
  return {size->right - size->left, size->bottom - size->top};
}

bool Vst2Host::OpenEditor(uint32_t window) {
  return Ask(kOpenEditor, 0, 0, reinterpret_cast<void*>(uintptr_t(window)));
}

void Vst2Host::CloseEditor() { Ask(kCloseEditor); }
int Vst2Host::CanDo(const char* ability) {
  return int(Ask(iplug::vst2::kCanDo, 0, 0, const_cast<char*>(ability)));
}

void Vst2Host::Idle() { Ask(kIdle); }
