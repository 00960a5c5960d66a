// From a MIDI message to the engines that play it.
#include <algorithm>

#include "engine/MidiControllers.h"
#include "engine/ZarvineDSP.h"
#include "framework/core/UiLoop.h"
#include "plugin/AudioBlock.h"
#include "plugin/EngineNotes.h"
#include "plugin/HeldKeys.h"
#include "plugin/OfflineRender.h"
#include "plugin/RecordedMidi.h"
#include "plugin/Transport.h"
#include "plugin/Zarvine.h"
#include "plugin/arrangement/ArrangementPlayer.h"

namespace zarvine {

using iplug::IMidiMsg;

namespace {

bool EndsNotes(const IMidiMsg& message) {
  if (message.Kind() != IMidiMsg::kController) return message.IsNoteOff();
  return message.data1 == kAllSoundOff || message.data1 == kAllNotesOff ||
         message.data1 == kResetControllers ||
         (message.data1 == kSustainPedal && !IsPedalDown(message.data2));
}

bool MovesNotes(const IMidiMsg& message) {
  const bool isPedal = message.Kind() == IMidiMsg::kController && message.data1 == kSustainPedal;
  return message.IsNoteOn() || isPedal || EndsNotes(message);
}

}  // namespace

void Zarvine::ProcessMidiMsg(const IMidiMsg& raw) {
  IMidiMsg message = raw;
  // Whoever records plays the song's notes, too; an export is left alone.
  if (recordedMidi.recording || transport.countingIn) message.fromSong &= HostWaits();
  if (offlineRender.active) return missedControls.Keep(message);
  if (bulkUpdateActive && message.IsNoteOn()) return;  // another sound is on its way
  std::unique_lock lock(engineMutex, std::defer_lock);
  if (iplug::IsUiThread()) {
    lock.lock();
  } else if (!lock.try_lock()) {
    waitingMidi.Push(message);  // the audio thread never waits
    return;
  }
  ApplyChangedParams();
  TakeWaitingMidi();
  TakeMidi(message);
  PlayDueMidi();
}

void Zarvine::TakeWaitingMidi() {
  if (!offlineRender.active) {
    missedControls.TakeAll([this](const IMidiMsg& message) { TakeMidi(message); });
  }
  for (IMidiMsg message; waitingMidi.Pop(message);) TakeMidi(message);
}

// None may overtake an earlier one that still waits, because a block was left out or the editor
// came between two messages: a note would never end, a wheel not come back.
void Zarvine::TakeMidi(IMidiMsg message) {
  message.offset = newestMidi = std::max(message.offset, newestMidi);
  comingMidi.Add(message);
}

// Before another sound comes: what hands and feet let go would be held in it for ever.
void Zarvine::PlayWaitingMidi() {
  TakeWaitingMidi();
  for (; !comingMidi.IsEmpty(); comingMidi.RemoveFront()) PlayMidi(comingMidi.Front());
}

// What starts and ends notes waits for its frame, where a part of the block begins: then keys of
// the player and of the arrangement come in the same order in buffers of any size. Wheels and the
// like are followed within a block.
void Zarvine::PlayDueMidi() {
  while (!comingMidi.IsEmpty()) {
    const IMidiMsg message = comingMidi.Front();
    if (message.offset > 0 && MovesNotes(message)) return;
    comingMidi.RemoveFront();
    PlayMidi(message);
  }
}

void Zarvine::PlayMidi(const IMidiMsg& message) {
  if (message.data1 >= kKeys || message.data2 >= 128) return;
  heldKeys.SetSongPlays(message.fromSong);
  switch (message.Kind()) {
    case IMidiMsg::kNoteOn:
    case IMidiMsg::kNoteOff:
      if (message.IsNoteOn()) SettleAutomation(heldKeys.Oscillators());
      message.IsNoteOn() ? heldKeys.NoteOn(message) : heldKeys.NoteOff(message);
      return requests.Ask(kRedrawKeyboards);
    case IMidiMsg::kController:
      return PlayController(message);
    case IMidiMsg::kPitchBend: {
      const double bend = ((message.data2 << 7 | message.data1) - 8192) / 8192.0;
      // On other channels it bends the notes of that channel only.
      const bool bendsAll = message.Channel() == 0;
      RecordWheel(message, kSharedPitchBend, bend);
      return SendTo(WheelOscillators(), message, bendsAll ? kSharedPitchBend : -1, bend);
    }
    case IMidiMsg::kPolyPressure:
    case IMidiMsg::kProgram:
    case IMidiMsg::kChannelPressure:
      return SendTo(heldKeys.Focus(), message);
  }
}

void Zarvine::PlayController(const IMidiMsg& message) {
  constexpr int kAll = (1 << kOscillators) - 1;
  const double position = message.data2 / kMidiTop;
  switch (message.data1) {
    case kModWheel:
      RecordWheel(message, kSharedModWheel, position);
      return SendTo(WheelOscillators(), message, kSharedModWheel, position);
    case kBreath:
      return SendTo(heldKeys.Focus(), message, kSharedBreath, position);
    case kSustainPedal:
      return heldKeys.SetPedal(IsPedalDown(message.data2), message.Channel());
    case kResetControllers:
      return heldKeys.SetPedal(false, message.Channel());
    case kAllSoundOff:
    case kAllNotesOff:
      requests.Ask(kRedrawKeyboards | kRedrawHold | kReleasePressedKeys);
      if (heldKeys.Records()) {
        // A host that has stopped ends what its song has played, too.
        IsStandalone() ? heldKeys.ReleaseRecorded() : heldKeys.ReleaseAll();
        if (message.data1 == kAllNotesOff) return;
      } else {
        heldKeys.SetPedal(false);
        heldKeys.SetHold(false);
        heldKeys.ReleaseAll();
      }
      if (message.data1 == kAllSoundOff) return SendTo(kAll, message);
      break;
  }
  SendTo(heldKeys.Focus(), message);
}

// `wheel`: the source that the message moves in these oscillators, or -1.
void Zarvine::SendTo(int oscillators, const IMidiMsg& message, int wheel, double position) {
  if (wheel >= 0) oscillators = heldKeys.MoveWheel(wheel, oscillators, position);
  for (int o = 0; o < kOscillators; ++o) {
    if (!(oscillators >> o & 1)) continue;
    Modulation& modulation = engines[size_t(o)].modulation;
    if (wheel >= 0 && IsOnLane(o, wheel)) {
      modulation.SetOwnWheel(wheel, position);  // heard when the lane has ended
    } else if (wheel >= 0) {
      modulation.Play(wheel, position, message.offset);
    }
    engineNotes.Send(o, message, {});
  }
}

// Those that a wheel moves. What the global track records is heard on all of them.
int Zarvine::WheelOscillators() const {
  const bool records = transport.playing || transport.countingIn;
  return records && (recordedMidi.armedTracks >> kGlobalTrack & 1) ? (1 << kOscillators) - 1
                                                                   : heldKeys.Oscillators();
}

// Before it moves to `position`.
void Zarvine::RecordWheel(const IMidiMsg& message, int wheel, double position) {
  if (heldKeys.unseen || HostWaits()) return;
  if (!(transport.playing || transport.countingIn)) return;
  const int moved = WheelOscillators();
  int tracks = recordedMidi.armedTracks & (moved | 1 << kGlobalTrack);
  if (recordedMidi.recording) tracks |= heldKeys.Oscillators();
  if (!tracks) return;

  // Hosts that start or loop tell where the wheels are. A lane of that would hold them there.
  const bool bendsOne = message.Kind() == IMidiMsg::kPitchBend && message.Channel() != 0;
  bool moves = false;
  WheelPlaces before{};  // on another channel: at rest
  for (int o = kOscillators - 1; o >= 0; --o) {
    const ZarvineDSP& engine = engines[size_t(o)];
    const double place = bendsOne ? 0 : engine.modulation.OwnWheel(wheel);
    before[size_t(o)] = float(place);
    if (!(moved >> o & 1)) continue;
    before[kGlobalTrack] = float(place);
    moves |= place != position;
    moves |= bendsOne && engine.channels[size_t(message.Channel())].pitchBend != 0;
  }
  if (!moves) return;
  engineNotes.Record(message, tracks, before);
  const bool isHeld = wheel == kSharedPitchBend && IsWheelAway(position);
  const uint64_t stays = uint64_t(message.offset + kHandStays * engines[0].sampleRate);
  // Recorded keys play on the first channel: there a bend of another one is heard from its lane.
  if (bendsOne && heldKeys.Records()) return;
  HoldWheel(wheel, tracks, isHeld ? UINT64_MAX : block.clock + stays);
}

// After the last message for this block.
void Zarvine::FinishMidi() {
  if (!block.rendering) {
    comingMidi.EndBlock(block.frames);
    newestMidi = std::max(newestMidi - block.frames, 0);
  }
  transport.beatsPerFrame = BeatsPerFrame(block.tempo, engines[0].sampleRate);
}

// For Panic: the engines are silent already.
void Zarvine::ForgetHeldKeys() {
  for (IMidiMsg message; waitingMidi.Pop(message);) continue;
  comingMidi.Clear();
  newestMidi = 0;
  heldKeys.Forget();
  recordedMidi.Discard();
  requests.Ask(kRedrawKeyboards | kRedrawHold | kReleasePressedKeys);
}

void Zarvine::RetriggerHeldNotes(int oscillator) {
  if (IsOscillator(oscillator)) heldKeys.PlayAgain(oscillator);
}

// ---- Notes of the arrangement

void Zarvine::PlayLaneNote(const LaneNote& note, int offset) {
  if (note.lane >= kOscillators) return;
  const int root = player.Schedule().laneTrack[size_t(note.lane)];
  const bool joinsRoot = note.continues && root != note.lane && root < kOscillators &&
                         !engines[root].arpeggiator.IsIdle();
  const auto message = IMidiMsg::Make(note.noteOn ? IMidiMsg::kNoteOn : IMidiMsg::kNoteOff, 0,
                                      note.pitch, note.velocity, offset);
  heldKeys.PlayFor(HeldKeys::kArrangement, note.lane, message,
                   {.sourceKey = note.sourcePitch, .sequenced = true, .keepPattern = joinsRoot});
}

}  // namespace zarvine
