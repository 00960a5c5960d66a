// Moved parameters and wheels become curves of automation lanes.
#include <algorithm>
#include <limits>
#include <utility>

#include "engine/MidiControllers.h"
#include "plugin/Transport.h"
#include "plugin/Zarvine.h"
#include "songedit/ArrangementEditor.h"

namespace zarvine {

namespace {

constexpr double kGlide = 0.05;      // s: what tells nothing for longer stands still
constexpr double kSameBeat = 1e-4;   // the clock is rounded
constexpr float kWheelRests = 0.5f;  // a bend on its lane
constexpr float kNever = std::numeric_limits<float>::infinity();

AutomationLane* FindLane(SeqTrack& track, int target) {
  const auto isThere = [&](const AutomationLane& lane) { return lane.target == target; };
  const auto found = std::find_if(track.lanes.begin(), track.lanes.end(), isThere);
  return found == track.lanes.end() ? nullptr : &*found;
}

}  // namespace

// ---- What moves

void SeqRecorder::TakeWheel(const RecordedMidiEvent& event) {
  const iplug::IMidiMsg& message = event.message;
  const bool isBend = message.Kind() == iplug::IMidiMsg::kPitchBend;
  const bool isWheel = message.Kind() == iplug::IMidiMsg::kController && message.data1 == kModWheel;
  if (!isBend && !isWheel) return;
  const auto onLane = [isBend](float place) { return isBend ? (place + 1) / 2 : place; };
  const float bend = float(message.data2 * 128 + message.data1 - 8192) / 8192;
  const float place = isBend ? bend : float(message.data2) / 127;
  for (int track = 0; track <= kGlobalTrack; ++track) {
    if (!(event.trackMask >> track & 1)) continue;
    Record(track, isBend ? kPitchBendTarget : kModWheelTarget, onLane(place),
           onLane(event.before[size_t(track)]), {RangeAround(event), event.position, event.beat});
  }
}

void SeqRecorder::RecordParam(int track, int param, float before) {
  const Transport& transport = mEdit.plugin.transport;
  Record(track, param, mEdit.ParamPosition(param), before,
         {mEdit.PlayedRange(), transport.PositionAt(0), transport.BeatAt(0)});
}

void SeqRecorder::Record(int track, int target, float value, float before, HandPlace place) {
  if (!mEdit.IsTrack(track) || !(IsTransportRunning() || mEdit.preCountPending)) return;
  Hand* hand = FindHand(track, target, place.clock);
  if (hand) {
    Follow(*hand, place.clock);
  } else {
    const AutomationLane* lane = FindLane(mEdit.tracks[size_t(track)], target);
    const bool isNew = !lane || lane->points.empty();
    if (isNew && value == before) return;  // touched, and not moved yet
    hand = &BeginMove(track, target, before, place);
  }
  hand->clock = place.clock;
  Add(*hand, float(hand->PositionAt(place.clock)), value);
  automationChanged = true;
}

// ---- Hands on lanes

// One that has left ends its move.
SeqRecorder::Hand* SeqRecorder::FindHand(int track, int target, double clock) {
  const auto isThere = [&](const Hand& hand) {
    return hand.track == track && hand.target == target;
  };
  const auto hand = std::find_if(mHands.begin(), mHands.end(), isThere);
  if (hand == mHands.end()) return nullptr;
  const bool jumped = clock < hand->clock;
  if (!jumped && clock <= EndOf(*hand)) return &*hand;
  LetGo(*hand, jumped ? hand->clock : clock);
  mHands.erase(hand);
  return nullptr;
}

SeqRecorder::Hand& SeqRecorder::BeginMove(int track, int target, float before, HandPlace place) {
  AutomationLane& lane = OpenLane(track, target);
  const SeqRange range = PlaceInRange(place.range, place.position);
  if (lane.points.empty()) {
    // A wheel that was bent when the song began to play leaves what lies before that at rest.
    const bool isBent = target == kPitchBendTarget && before != kWheelRests;
    const float start = isBent ? std::min(mEdit.locateBeat, float(place.position)) : 0;
    if (start > 0) lane.points = {{0, kWheelRests, 0, CurveType::Instant}};
    lane.points.push_back({start, before});
  }
  const double shift = place.position - place.clock;
  return mHands.emplace_back(Hand{track, target, range, shift, place.clock, NewMove(lane, range)});
}

AutomationLane& SeqRecorder::OpenLane(int track, int target) {
  SeqTrack& owner = mEdit.tracks[size_t(track)];
  AutomationLane* lane = FindLane(owner, target);
  if (!lane) {
    owner.selectedLane = int(owner.lanes.size());
    lane = &owner.lanes.emplace_back(
        AutomationLane{target, mEdit.AutomationTargetName(target), {}, false});
  }
  if (lane == mEdit.ActiveLane()) mEdit.selectedPoints.clear();
  lane->bypass = false;
  owner.lanesShown = true;
  return *lane;
}

RecordedMove SeqRecorder::NewMove(const AutomationLane& lane, SeqRange range) const {
  const iplug::IParam* param = mEdit.plugin.GetParam(lane.target);
  const bool isSwitch = param && param->Kind() != iplug::IParam::Type::Double;
  // What lies behind the song's end is never played.
  const float end = range.end < mEdit.lengthBeats ? range.end : kNever;
  return {lane, end, isSwitch ? 0 : float(BeatsIn(kGlide))};
}

double SeqRecorder::BeatsIn(double seconds) const {
  return seconds * mEdit.plugin.GetSampleRate() * mEdit.plugin.transport.beatsPerFrame;
}

// On the clock. A knob is held until its gesture ends, and a bent wheel until it is back.
double SeqRecorder::EndOf(const Hand& hand) const {
  const bool isHeld = hand.target == kPitchBendTarget ? IsWheelAway(2 * hand.move.LastValue() - 1)
                                                      : hand.target != kModWheelTarget;
  return isHeld ? double(kNever) : hand.clock + BeatsIn(kHandStays);
}

void SeqRecorder::Add(Hand& hand, float beat, float value) {
  hand.move.Add(beat, value);
  const double end = EndOf(hand);  // its lane may play from then on, before anybody looks again
  if (end < kNever) hand.move.StandUntil(float(hand.PositionAt(end)));
}

// Each round of a loop is a move of its own.
void SeqRecorder::Follow(Hand& hand, double clock) {
  while (hand.PositionAt(clock) >= double(hand.range.end) - kSameBeat) {
    const float value = hand.move.LastValue();
    hand.move.StandUntil(hand.range.end);
    hand.move.Finish();
    Write(hand);
    const SeqRange next = mEdit.RangeAfter(hand.range);
    hand.shift += double(next.start) - double(hand.range.end);
    hand.range = next;
    hand.move = NewMove(OpenLane(hand.track, hand.target), next);
    Add(hand, next.start, value);
    automationChanged = true;
  }
}

void SeqRecorder::FollowHands(bool jumped) {
  const double clock = jumped ? mLastClock : mEdit.plugin.transport.BeatAt(0);
  std::erase_if(mHands, [&](Hand& hand) {
    const bool ends = jumped || clock > EndOf(hand);
    ends ? LetGo(hand, clock) : Follow(hand, clock);
    return ends;
  });
}

void SeqRecorder::LetGo(Hand& hand, double clock) {
  const double end = std::clamp(clock, hand.clock, EndOf(hand));
  Follow(hand, end);
  hand.move.StandUntil(float(hand.PositionAt(end)));
  hand.move.Finish();
  Write(hand);
  automationChanged = true;
}

void SeqRecorder::EndMoves(int target) {
  std::erase_if(mHands, [&](Hand& hand) {
    const bool ends = target == kNoTarget || hand.target == target;
    if (ends) LetGo(hand, mEdit.plugin.transport.BeatAt(0));
    return ends;
  });
  SendAutomation();
}

void SeqRecorder::Write(const Hand& hand) {
  OpenLane(hand.track, hand.target).points = hand.move.Points();
}

void SeqRecorder::SendAutomation() {
  if (!std::exchange(automationChanged, false)) return;
  for (const Hand& hand : mHands) Write(hand);
  mEdit.CommitRecorded(!HasUnsentNotes());
  mEdit.TellWindow();
}

}  // namespace zarvine
