// Moves parameters as the arrangement says.
#include <algorithm>
#include <cmath>
#include <utility>

#include "dsp/voice/Voice.h"
#include "engine/ZarvineDSP.h"
#include "framework/core/UiLoop.h"
#include "plugin/AudioBlock.h"
#include "plugin/HeldKeys.h"
#include "plugin/RecordedMidi.h"
#include "plugin/Zarvine.h"
#include "plugin/arrangement/SongPlayer.h"

namespace zarvine {

namespace {

constexpr int kAllOscillators = (1 << kOscillators) - 1;
constexpr int kAllTracks = (1 << kTracks) - 1;

unsigned WheelBit(int track, int wheel) { return 1u << (2 * track + wheel - kSharedPitchBend); }

// `lanes`: those that move wheels, two bits a track. The global one is heard on all oscillators.
bool IsMoved(int oscillator, int wheel, unsigned lanes) {
  return lanes & (WheelBit(oscillator, wheel) | WheelBit(kGlobalTrack, wheel));
}

bool IsSlot(int param, int slot) {
  return param >= 0 && param < kOscillators * kBlockSlots && param % kBlockSlots == slot;
}

// The oscillators, a bit each, whose notes may be much louder at once when a parameter goes to
// another value.
int OscillatorsInBurst(int param, double from, double to) {
  constexpr double kLouder = 1.5, kMacroMoves = 0.1;
  const bool isVolume = param == kParamMasterVolume || IsSlot(param, kSlotVolume);
  if (isVolume || IsSlot(param, kSlotCutoff)) {
    if (to <= kLouder * from) return 0;
    return param == kParamMasterVolume ? kAllOscillators : 1 << param / kBlockSlots;
  }
  const bool isShared = param >= kParamMasterCutoff && param < kParamMacro + kMacros;
  return isShared && std::abs(to - from) > kMacroMoves ? kAllOscillators : 0;
}

// Whether a track would be silent without the solos that lanes move.
bool IsSilentByHand(const Zarvine& plugin, const ProjectSnapshot& played, int track) {
  const auto isSoloed = [&](int t) {
    if (!IsOscillator(t)) return played.tracks[size_t(t)].soloed;
    return plugin.OwnParamValue(ParamIndex::Block(t, kSlotSolo)) >= 0.5;
  };
  bool anySolo = false;
  for (int t = 0; t < kTracks; ++t) anySolo |= isSoloed(t);
  return played.tracks[size_t(track)].muted || (anySolo && !isSoloed(track));
}

}  // namespace

// Moves parameters and wheels to where the arrangement has them at the start of the block. What no
// lane moves any more goes back.
void Zarvine::ApplyAutomationLanes() {
  const bool isDue = std::exchange(lanesAreDue, false) || player.IsCurveDue();
  if (!player.IsPlaying() || !isDue) return;
  const unsigned wheels = std::exchange(heldWheels, 0);
  heldParams.reset();
  const auto hold = [&](int param) {
    if (!GetParam(param)) return;
    heldParams.set(size_t(param));
    for (int o = 0; IsSlot(param, kSlotArpOn) && o < kOscillators; ++o) {  // linked ones go along
      if (arpLink[size_t(o)] != param / kBlockSlots) continue;
      heldParams.set(size_t(ParamIndex::Block(o, kSlotArpOn)));
    }
  };
  const int touched = touchedParam;
  hold(touched);
  const ProjectSnapshot& played = song.Played();
  const float beat = float(player.Position());
  const auto isSoloed = [](const TrackSlot& track) { return track.soloed; };
  const bool anySolo = std::any_of(played.tracks.begin(), played.tracks.end(), isSoloed);
  const int audible = player.Schedule().audibleMask;  // a lane may move a solo meanwhile
  int silent = 0, ending = 0;                         // a bit for each track
  for (int t = 0; t < kTracks; ++t) {
    const TrackSlot& track = played.tracks[size_t(t)];
    const bool isSilent = track.muted || (anySolo && !(audible >> t & 1));
    silent |= isSilent << t;
    // What it leaves sounding rings out as it was: a track that has faded out would be loud at
    // once. What others are heard through doesn't wait for that, nor does somebody who plays it:
    // then it ends.
    const bool ringsOut =
        isSilent && IsOscillator(t) && engines[size_t(t)].AreVoicesActive() && !heldKeys.Plays(t);
    for (const AutomationLane& lane : track.lanes) {
      if (lane.bypass || lane.points.empty()) continue;
      // A solo that silences the lane that moves it stays, or it would go on and off.
      const bool isSolo = IsSlot(lane.target, kSlotSolo);
      const bool staysSoloed = isSolo && !IsSilentByHand(*this, played, t);
      const bool isOwn = lane.target / kBlockSlots == t;
      if (!isSilent || (isSolo ? staysSoloed : ringsOut && isOwn)) hold(lane.target);
      const bool isHeldByUser = lane.target >= 0 && lane.target == touched;
      if (isSilent || isHeldByUser) continue;
      ApplyAutomationValue(t, lane.target, lane.ValueAt(beat, played.length));
    }
  }
  ReturnWheels(wheels);
  movedParams.TakeAll([&](int param) {
    if (heldParams[size_t(param)]) return movedParams.Mark(param);
    iplug::IParam& moved = *GetParam(param);
    const double before = moved.Value();
    moved.Return();
    moved.Settle();
    if (moved.Value() != before) AutomationMoved(param);
    ending |= OscillatorsInBurst(param, before, moved.Value());
  });
  EndUnheldNotes(ending & silent);
}

// ---- Wheels

// A hand records one to these tracks. What their lanes say, which would pull at it, waits until it
// has ended.
void Zarvine::HoldWheel(int wheel, int tracks, uint64_t until) {
  const bool isGlobal = tracks >> kGlobalTrack & 1;
  wheelHands[size_t(wheel - kSharedPitchBend)] = {isGlobal ? kAllTracks : tracks, until};
  const unsigned before = heldWheels;
  for (int t = 0; t < kTracks; ++t) {
    if (IsInHand(t, wheel)) heldWheels &= ~WheelBit(t, wheel);
  }
  ReturnWheels(before);
}

bool Zarvine::IsInHand(int track, int wheel) const {
  const WheelHand& hand = wheelHands[size_t(wheel - kSharedPitchBend)];
  const bool records = (recordedMidi.recording || recordedMidi.armedTracks) && !block.rendering;
  return records && (hand.tracks >> track & 1) && block.clock < hand.until;
}

bool Zarvine::IsOnLane(int oscillator, int wheel) const {
  const bool isWheel = wheel == kSharedPitchBend || wheel == kSharedModWheel;
  return isWheel && player.IsPlaying() && IsMoved(oscillator, wheel, heldWheels);
}

// Where lanes have moved them `before` and don't any more.
void Zarvine::ReturnWheels(unsigned before) {
  for (int o = 0; before != heldWheels && o < kOscillators; ++o) {
    for (int wheel : {kSharedPitchBend, kSharedModWheel}) {
      const bool returns = IsMoved(o, wheel, before) && !IsMoved(o, wheel, heldWheels);
      if (returns) engines[size_t(o)].modulation.ReturnWheel(wheel);
    }
  }
}

// The song has stopped. What it leaves sounding rings out as it was: a fade would come back at
// once.
void Zarvine::ReturnAutomation() {
  wheelHands = {};
  movedParams.TakeAll([this](int param) {
    GetParam(param)->Return();
    automatedParams.Mark(param);
    movedParams.Mark(param);  // until it settles
  });
  int played = 0;
  for (int o = 0; o < kOscillators; ++o) played |= heldKeys.Plays(o) << o;
  if (played) SettleAutomation(played);
}

void Zarvine::SettleAutomation(int oscillators) {
  if (player.IsPlaying()) return;
  ReturnWheels(std::exchange(heldWheels, 0));
  int ending = 0;
  movedParams.TakeAll([&](int param) {
    iplug::IParam& moved = Params()[size_t(param)];
    if (moved.HeardValue() == moved.Value()) return;
    const int owner = param / kBlockSlots;
    const bool ringsOut = IsOscillator(owner) && engines[size_t(owner)].AreVoicesActive();
    if (ringsOut && !(oscillators >> owner & 1)) return movedParams.Mark(param);
    ending |= OscillatorsInBurst(param, moved.HeardValue(), moved.Value());
    moved.Settle();
    AutomationMoved(param);
  });
  EndUnheldNotes(ending);
}

// What the song has left sounding would be loud at once where a fade goes back: it ends in a few
// milliseconds. What hands and their pedal hold sounds on.
void Zarvine::EndUnheldNotes(int oscillators) {
  for (int o = 0; o < kOscillators; ++o) {
    ZarvineDSP& engine = engines[size_t(o)];
    if (!(oscillators >> o & 1)) continue;
    const bool sharesVoices = engine.arp.on || engine.params.IsOn(kSlotLegato);
    if (sharesVoices && heldKeys.Plays(o)) continue;
    const KeySet& previewed = heldKeys.HeldFor(HeldKeys::kPreview, o);
    for (Voice& voice : engine.ActiveVoices()) {
      const int key = voice.key;
      const bool byPedal =
          engine.arpeggiator.IsSustainDown() && HeldKeys::IsLaneOfHands(voice.laneKey);
      const bool isHeld =
          byPedal || (IsKey(key) && (heldKeys.IsSounding(o, key) || previewed[size_t(key)]));
      if (voice.GetBusy() && (!isHeld || voice.IsReleased())) voice.HandOffToTail();
    }
  }
}

void Zarvine::ApplyAutomationValue(int track, int target, float value) {
  if (!std::isfinite(value)) return;
  value = std::clamp(value, 0.0f, 1.0f);
  if (target == kPitchBendTarget || target == kModWheelTarget) {
    const bool bends = target == kPitchBendTarget;
    const int wheel = bends ? kSharedPitchBend : kSharedModWheel;
    if (IsInHand(track, wheel)) return;
    heldWheels |= WheelBit(track, wheel);
    const bool rests = value == (bends ? 0.5f : 0);
    for (int o = 0; o < kOscillators; ++o) {
      if (track != o && track != kGlobalTrack) continue;
      // At rest the global one leaves them to their own lanes, which came before it.
      if (rests && track != o && (heldWheels & WheelBit(o, wheel))) continue;
      engines[size_t(o)].modulation.MoveWheel(wheel, bends ? 2 * value - 1 : value);
    }
    return;
  }
  iplug::IParam* param = GetParam(target);
  if (!param) return;
  const double before = param->Value();
  param->Move(value);
  movedParams.Mark(target);  // also when a hand has moved it at this moment
  if (param->Value() != before) AutomationMoved(target);
}

void Zarvine::AutomationMoved(int param) {
  automationMoves = true;
  OnParamChange(param);
  automationMoves = false;
  automatedParams.Mark(param);
}

// What is linked to a parameter that lanes move goes along, and back with it.
void Zarvine::FollowAutomation(int follower, int param) {
  const iplug::IParam& leader = *GetParam(param);
  if (leader.Value() == leader.OwnValue()) {
    GetParam(follower)->Return();
  } else {
    GetParam(follower)->Move(leader.Normalized());
    movedParams.Mark(follower);
  }
  automatedParams.Mark(follower);
}

// UI thread: controls and host follow what the arrangement has moved.
void Zarvine::ShowAutomatedParams() {
  if (!iplug::IsUiThread()) return;  // a host loads a project: they would come later, as an edit
  pushingAutomatedValues = true;
  automatedParams.TakeAll([this](int param) {
    SendParameterValueFromDelegate(param, GetParam(param)->Normalized(), true);
  });
  pushingAutomatedValues = false;
}

}  // namespace zarvine
