// The way of a block through a VST3 plug-in: moves of parameters and notes go to the BlockRunner,
// then the samples of all buses, and back.
#include <algorithm>
#include <cmath>
#include <tuple>

#include "framework/modules/Vst3Plugin.h"

namespace iplug::vst3 {

namespace {

// The host's buses of one direction. It may leave out some, or single channels.
template <typename Sample>
struct HostBuses {
  const AudioBus* buses;
  int32_t count;
  Sample** AudioBus::*samples;

  int Channels(size_t bus) const {
    return buses && int(bus) < count && buses[bus].*samples ? buses[bus].channels : 0;
  }
  Sample* Channel(size_t bus, int side) const {
    return side < Channels(bus) ? (buses[bus].*samples)[side] : nullptr;
  }
};

// False: the host tells no time.
bool ReadTime(const ProcessContext* context, HostTime& time) {
  if (!context) return false;
  const auto has = [context](uint32_t flag) { return (context->state & flag) != 0; };
  if (has(ProcessContext::kTempoValid)) time.tempo = context->tempo;
  if (has(ProcessContext::kBeatPositionValid)) time.beatPosition = context->beatPosition;
  if (has(ProcessContext::kTimeSignatureValid)) {
    time.numerator = context->numerator;
    time.denominator = context->denominator;
  }
  time.playing = has(ProcessContext::kPlaying);
  return true;
}

}  // namespace

Result Vst3Plugin::Process(ProcessData& data) {
  if (data.parameters) TakeParameters(*data.parameters);
  if (data.events) TakeEvents(*data.events);
  mPlugin->SetHostWaits(data.mode == ProcessSetup::kOffline);
  data.sampleSize == kDouble ? Run(data, &AudioBus::doubles) : Run(data, &AudioBus::floats);
  return kOk;
}

void Vst3Plugin::TakeParameters(ParameterChanges& changes) {
  for (int32_t i = 0; i < changes.GetParameterCount(); ++i) {
    ValueQueue* moves = changes.GetParameterData(i);
    if (!moves) continue;
    const uint32_t id = moves->GetParameterId();
    if (mPlugin->GetParam(int(id))) TakeAutomation(int(id), *moves);
    if (const int index = MidiIndex(id); index >= 0) TakeController(index, *moves);
  }
  SendControllers();
}

// Between two points the value moves in a straight line, and in one from the last block to the
// first; a jump is two points at neighbouring frames. Switches and lists jump at the point.
void Vst3Plugin::TakeAutomation(int param, ValueQueue& moves) {
  const int32_t points = moves.GetPointCount();
  const bool isSmooth = mPlugin->GetParam(param)->Kind() == IParam::Type::Double;
  double value = mPlugin->GetParam(param)->OwnNormalized();
  int32_t frame = 0;
  for (int32_t point = 0; point < points; ++point) {
    const int32_t start = frame;
    const double from = value;
    if (moves.GetPoint(point, frame, value) != kOk) continue;
    if (points == 1 && IsEcho(param, value)) return;
    for (int32_t at = start + BlockRunner::kFinest; isSmooth && at < frame;
         at += BlockRunner::kFinest) {
      mRunner.AddStep(at, param, from + (value - from) * (at - start) / (frame - start));
    }
    if (point + 1 == points) {
      mRunner.AddMove(frame, param, value);
    } else if (value != from) {  // a step to the same value would only draw near ones to its frame
      mRunner.AddStep(frame, param, value);
    }
  }
}

void Vst3Plugin::TakeController(int index, ValueQueue& moves) {
  ControllerMove move{-1, 0, index, 0};
  for (int32_t point = 0; point < moves.GetPointCount(); ++point) {
    const int before = move.frame;
    if (moves.GetPoint(point, move.frame, move.value) != kOk) continue;
    move.turn = move.frame == before ? move.turn + 1 : 0;
    if (mControllers.size() < mControllers.capacity()) mControllers.push_back(move);
    mMidiValues[size_t(index)] = move.value;
  }
}

// In the order in which a keyboard sends them.
void Vst3Plugin::SendControllers() {
  const auto place = [](const ControllerMove& move) {
    return std::tuple(move.frame, move.turn, MidiParam(move.index).Rank(), move.index);
  };
  std::sort(mControllers.begin(), mControllers.end(),
            [place](const auto& a, const auto& b) { return place(a) < place(b); });
  for (const ControllerMove& move : mControllers) {
    mRunner.Add(MidiParam(move.index).Message(move.value, move.frame));
  }
  mControllers.clear();
}

void Vst3Plugin::TakeEvents(EventList& events) {
  const auto add = [this](const Event& event, uint8_t kind, const auto& note, float level) {
    // However soft, a note is no release.
    const int least = kind == IMidiMsg::kNoteOn ? 1 : 0;
    const int value = std::clamp(int(std::lround(level * 127)), least, 127);
    mRunner.Add(IMidiMsg::Make(kind, note.channel, note.key, value, event.frame));
  };
  for (int32_t i = 0; i < events.GetEventCount(); ++i) {
    Event event{};
    if (events.GetEvent(i, event) != kOk) continue;
    if (event.type == Event::kNoteOn) {
      const float velocity = event.noteOn.velocity;
      add(event, velocity > 0 ? IMidiMsg::kNoteOn : IMidiMsg::kNoteOff, event.noteOn, velocity);
    } else if (event.type == Event::kNoteOff) {
      add(event, IMidiMsg::kNoteOff, event.noteOff, event.noteOff.velocity);
    } else if (event.type == Event::kPolyPressure) {
      add(event, IMidiMsg::kPolyPressure, event.polyPressure, event.polyPressure.pressure);
    }
  }
}

template <typename Sample>
void Vst3Plugin::Run(ProcessData& data, Sample** AudioBus::*samples) {
  const HostBuses<Sample> inputs{data.inputs, data.inputCount, samples};
  const HostBuses<Sample> outputs{data.outputs, data.outputCount, samples};
  HostTime time;
  const bool hasTime = ReadTime(data.context, time);
  mRunner.Run(
      data.frames, hasTime ? &time : nullptr,
      [&](int channel) -> const Sample* {
        const size_t bus = size_t(channel / kSides);
        const bool isMono = inputs.Channels(bus) == 1;  // goes to both sides
        return mActive[0][bus] ? inputs.Channel(bus, isMono ? 0 : channel % kSides) : nullptr;
      },
      [&](int channel) {
        const size_t bus = size_t(channel / kSides);
        return mActive[1][bus] ? outputs.Channel(bus, channel % kSides) : nullptr;
      });
  for (size_t bus = 0; outputs.buses && int(bus) < outputs.count; ++bus) {
    data.outputs[bus].silence = 0;
    const bool plays = bus < mActive[1].size() && mActive[1][bus];
    for (int side = plays ? kSides : 0; side < outputs.Channels(bus); ++side) {
      if (Sample* unused = outputs.Channel(bus, side)) std::fill_n(unused, data.frames, Sample(0));
    }
  }
}

}  // namespace iplug::vst3
