/*
 * Plays queued MIDI through the voice allocator and renders the voices in the stretches between
 * messages. For each span, TakeMessages first applies what is due, then PlaySpan renders up to the
 * next message; EndSpans closes the block. Registered parameters end in HandleRpn and change only
 * the channel state, while other messages become voice events. That state, with the bend ranges
 * and MPE zones in it, shapes the events that follow, so messages have to be handled in queue
 * order.
 */
#include "engine/MidiVoiceHost.h"

#include <algorithm>

#include "engine/MidiControllers.h"

namespace zarvine {

using iplug::IMidiMsg;
using iplug::SynthVoice;

namespace {

constexpr int kRpnBendRange = 0, kRpnMpeZone = 6;

}  // namespace

MidiVoiceHost::MidiVoiceHost() {
  // kMidiTop is a double, so the division keeps its fraction; both curves start as straight lines
  // from 0 to 1.
  for (int i = 0; i <= kMidiTop; ++i) velocityCurve[i] = pressureCurve[i] = float(i / kMidiTop);
}

void MidiVoiceHost::SetSampleRateAndBlockSize(double sampleRate, int blockSize) {
  Reset();
  queue.Prepare(blockSize);
  allocator.SetSampleRate(sampleRate);
  ForEachActiveVoice(
      [&](SynthVoice& voice) { voice.SetSampleRateAndBlockSize(sampleRate, blockSize); });
}

void MidiVoiceHost::Reset() {
  sampleTime = 0;
  allocator.Reset();
}

void MidiVoiceHost::DropQueuedMidi() {
  for (; !queue.IsEmpty(); queue.RemoveFront()) {
    // The voice event itself is thrown away here. What remains is its side effect on `channels`
    // and on the allocator's start controls.
    if (!HandleRpn(queue.Front())) RememberControls(queue.Front());
  }
  queue.Clear();
}

bool MidiVoiceHost::ProcessBlock(double** inputs, double** outputs, int nFrames) {
  if (queue.IsEmpty() && !voicesActive) return true;
  // A message at frame 100 of a 256-frame block gives the spans 0 to 100 and 100 to 256. An
  // override of BeginSpan has to return at least 1, or `start` would stand still and the loop
  // would not end.
  for (int start = 0, end; start < nFrames; start = end) {
    end = TakeMessages(start, nFrames);
    PlaySpan(inputs, outputs, start, end);
  }
  EndSpans(nFrames);
  return false;
}

int MidiVoiceHost::TakeMessages(int start, int nFrames) {
  const int end = start + BeginSpan(start, nFrames - start);
  // Takes late messages as well as those of this very frame, so the next one in the queue lies
  // behind `start` and the span can't be empty on its account.
  for (; queue.IsDue(start); queue.RemoveFront()) {
    const IMidiMsg& message = queue.Front();
    if (!HandleRpn(message)) allocator.Play(ToVoiceEvent(message), sampleTime);
  }
  return queue.IsEmpty() ? end : std::min(end, queue.Front().offset);
}

void MidiVoiceHost::PlaySpan(double** inputs, double** outputs, int start, int end) {
  allocator.Advance(end - start);
  RenderSpan(inputs, outputs, start, end - start);
  // Moves on only after rendering, so that the next messages are stamped with the frame at which
  // they play.
  sampleTime += end - start;
}

void MidiVoiceHost::EndSpans(int nFrames) {
  bool anyBusy = false;
  ForEachActiveVoice([&](SynthVoice& voice) { anyBusy |= voice.GetBusy(); });
  // Lets ProcessBlock skip the next block when no voice is busy and no message waits.
  voicesActive = anyBusy;
  queue.EndBlock(nFrames);
}

void MidiVoiceHost::RenderSpan(double** inputs, double** outputs, int start, int frames) {
  ForEachActiveVoice([&](SynthVoice& voice) {
    if (voice.GetBusy()) voice.ProcessSamplesAccumulating(inputs, outputs, 0, 2, start, frames);
  });
}

bool MidiVoiceHost::HandleRpn(const IMidiMsg& message) {
  if (message.Kind() != IMidiMsg::kController) return false;
  MidiChannelState& channel = channels[message.Channel()];
  switch (message.data1) {
    case kRpnMsb:
    case kRpnLsb:
      (message.data1 == kRpnMsb ? channel.rpnMsb : channel.rpnLsb) = message.data2;
      // A new selection forgets earlier data, so a low byte meant for the previous parameter can't
      // join the next value.
      channel.dataEntryMsb = channel.dataEntryLsb = MidiChannelState::kNoData;
      return true;
    case kDataEntryLsb:
      channel.dataEntryLsb = message.data2;
      return true;
    case kDataEntryMsb: {
      channel.dataEntryMsb = message.data2;
      const int amount = channel.dataEntryLsb == MidiChannelState::kNoData
                             ? message.data2
                             : message.data2 * 128 + channel.dataEntryLsb;
      // The usual deselection, 127 and 127, gives 16383. That matches neither constant, so data
      // entry after it is taken but changes nothing.
      const int parameter = channel.rpnMsb * 128 + channel.rpnLsb;
      const bool isMaster = IsMaster(message.Channel());
      if (parameter == kRpnBendRange) SetChannelPitchBendRange(message.Channel(), amount);
      if (parameter == kRpnMpeZone && isMaster) SetMpeZones(message.Channel(), amount);
      return true;
    }
  }
  return false;
}

VoiceEvent MidiVoiceHost::ToVoiceEvent(const IMidiMsg& message) {
  const int c = message.Channel();
  const int data1 = message.data1 & 0x7F, data2 = message.data2 & 0x7F;
  VoiceEvent event;
  event.address.channel = uint8_t(c);
  // Members of the upper zone lie right below its master: a size of 5 gives channels 11 to 14,
  // counted from 0.
  event.address.zone = mpeEnabled && c < kUpperMaster && c > kUpperMaster - upperZoneSize;
  switch (message.Kind()) {
    case IMidiMsg::kNoteOn:
    case IMidiMsg::kNoteOff:
      // Asks IsNoteOn() and not just the kind, so a kNoteOn message that it denies ends the note.
      event.action = message.IsNoteOn() ? VoiceAction::NoteOn : VoiceAction::NoteOff;
      event.address.key = uint8_t(data1);
      event.value = velocityCurve[data2];
      break;
    case IMidiMsg::kPolyPressure:
      if (mpeEnabled && !IsMaster(c)) break;
      event.action = VoiceAction::Pressure;
      event.address.key = uint8_t(data1);
      event.value = pressureCurve[data2];
      break;
    case IMidiMsg::kController:
      event.action = VoiceAction::Controller;
      event.controller = data1;
      event.value = float(data2 / kMidiTop);
      if (data1 == kSustainPedal) {
        event.action = VoiceAction::Sustain;
        if (mpeEnabled) event.address.zone = VoiceAddress::kAny;
      } else if (data1 == kTimbre) {
        event.action = VoiceAction::Timbre;
        ApplyChannelValue(event, &MidiChannelState::timbre, c);
      } else if (data1 == kAllNotesOff) {
        event.action = VoiceAction::NoteOff;
        event.address.flags = VoiceAddress::kWholeZone;
      } else if (data1 == kAllSoundOff) {
        event.action = VoiceAction::EndReleases;
      }
      break;
    case IMidiMsg::kProgram:
      if (mpeEnabled && !IsMaster(c)) break;
      event.action = VoiceAction::ProgramChange;
      event.controller = data1;
      break;
    case IMidiMsg::kChannelPressure:
      event.action = VoiceAction::Pressure;
      event.value = pressureCurve[data1];
      ApplyChannelValue(event, &MidiChannelState::pressure, c);
      // Most keyboards play notes on channel 1 itself, which is a master.
      event.action = VoiceAction::Pressure;
      // Needs the action set back to Pressure first, because the slot is worked out from the
      // action. Outside MPE this is the only place that stores a start pressure.
      SetStartControl(event, c);
      break;
    case IMidiMsg::kPitchBend: {
      // The whole oscillator follows the first channel, by "PB Range". No note must do so twice.
      if (c == kLowerMaster) break;
      // The two 7-bit halves make 0 to 16383 with the centre at 8192, so the position runs from -1
      // to just below 1.
      const double position = (data2 * 128 + data1 - 8192) / 8192.0;
      event.action = VoiceAction::PitchBend;
      // Half way up with a range of 48 semitones gives 0.5 * 48 / 12 = 2 octaves.
      event.value = float(position * channels[c].pitchBendRange / 12);  // octaves
      ApplyChannelValue(event, &MidiChannelState::pitchBend, c);
      break;
    }
  }
  return event;
}

// In MPE a master channel only remembers its bend, pressure and timbre; its zone's channels add it
// to their own.
void MidiVoiceHost::ApplyChannelValue(VoiceEvent& event, float MidiChannelState::*value, int c) {
  if (mpeEnabled && IsMaster(c)) {
    event.action = VoiceAction::None;
  } else if (mpeEnabled) {
    const int master = event.address.zone == 0 ? kLowerMaster : kUpperMaster;
    event.value += channels[master].*value;
  }
  // For a member this is the sum with its master's value: pressure 0.3 on a master at 0.2 is
  // stored and sent as 0.5. A master stores its own value alone, which its members then add.
  channels[c].*value = event.value;
  if (mpeEnabled && !IsMaster(c)) SetStartControl(event, c);
}

// A member channel of MPE tells how its next note begins before it begins.
void MidiVoiceHost::SetStartControl(const VoiceEvent& event, int c) {
  // PitchBend has slot 0, and the others follow by their distance from it in VoiceAction.
  // Reordering that enum moves the slots.
  const int control = int(event.action) - int(VoiceAction::PitchBend);
  allocator.startControls[size_t(c)][size_t(control)] = event.value;
}

// Gives the members without their master. A master, or a channel outside both zones, is a span of
// its own, so its bend range changes alone.
MidiVoiceHost::ChannelSpan MidiVoiceHost::ZoneOf(int channel) const {
  if (channel > 0 && channel < lowerZoneSize) return {1, lowerZoneSize - 1};
  if (channel < kUpperMaster && channel > kUpperMaster - upperZoneSize)
    return {kMidiChannels - upperZoneSize, kUpperMaster - 1};
  const int own = std::clamp(channel, 0, kMidiChannels - 1);
  return {own, own};
}

void MidiVoiceHost::SetChannelPitchBendRange(int channel, int semitones) {
  const ChannelSpan zone = ZoneOf(channel);
  for (int c = zone.first; c <= zone.last; ++c) {
    channels[c].pitchBendRange = uint8_t(std::clamp(semitones, 0, 96));
  }
}

void MidiVoiceHost::SetMpeZones(int channel, int memberCount) {
  const int members = std::clamp(memberCount, 0, kMidiChannels - 1);
  const int size = members > 0 ? members + 1 : 0;
  // The zone set last wins: 10 members and a master take 11 channels, which cuts a zone of 8 on
  // the other side down to 5.
  const int othersLimit = kMidiChannels - size;
  if (channel == kLowerMaster) {
    lowerZoneSize = size;
    upperZoneSize = std::clamp(upperZoneSize, 0, othersLimit);
  } else if (channel == kUpperMaster) {
    upperZoneSize = size;
    lowerZoneSize = std::clamp(lowerZoneSize, 0, othersLimit);
  }
  mpeEnabled = lowerZoneSize > 0 || upperZoneSize > 0;
  if (!mpeEnabled) {
    for (MidiChannelState& state : channels) state.pitchBendRange = uint8_t(defaultPitchBendRange);
  } else if (channel == kLowerMaster) {
    SetChannelPitchBendRange(kLowerMaster, 2);
    // Naming one member is enough, since ZoneOf widens it to all members. The zone sizes must
    // therefore be set before this call.
    SetChannelPitchBendRange(kLowerMaster + 1, 48);
  } else if (channel == kUpperMaster) {
    SetChannelPitchBendRange(kUpperMaster, 2);
    SetChannelPitchBendRange(kUpperMaster - 1, 48);
  }
}

}  // namespace zarvine
