// Moved parameters and wheels become points of automation lanes.
#include <algorithm>
#include <cmath>

#include "framework/core/Clock.h"
#include "plugin/Transport.h"
#include "plugin/Zarvine.h"
#include "songedit/ArrangementEditor.h"

namespace zarvine {

namespace {

constexpr int64_t kLongestPause = 350'000'000;  // ns between two points of one move
constexpr float kSamePoint = 0.02f;             // beats
constexpr float kHardlyMoved = 0.005f;          // beats
constexpr float kAfterLast = 0.002f;            // beats
constexpr float kLeap = 0.004f;                 // beats that one takes
constexpr float kWheelStep = 0.05f;             // beats: between two of a wheel that moves
constexpr float kThinning = 0.002f;             // of the value that a point may be left out for
constexpr int kModWheel = 1;                    // controller

void RemovePoints(AutomationLane& lane, float first, float last) {
  std::erase_if(lane.points, [&](const AutomationPoint& point) {
    return point.beat > first && point.beat <= last;
  });
}

AutomationLane& FindOrAddLane(SeqTrack& track, int target, const std::string& name) {
  const auto known =
      std::find_if(track.lanes.begin(), track.lanes.end(),
                   [&](const AutomationLane& lane) { return lane.target == target; });
  if (known != track.lanes.end()) return *known;
  track.selectedLane = int(track.lanes.size());
  return track.lanes.emplace_back(AutomationLane{target, name, {}, false});
}

}  // namespace

void SeqRecorder::TakeWheel(const RecordedMidiEvent& event) {
  const iplug::IMidiMsg& message = event.message;
  const bool isBend = message.Kind() == iplug::IMidiMsg::kPitchBend;
  const bool isWheel = message.Kind() == iplug::IMidiMsg::kController && message.data1 == kModWheel;
  if (!isBend && !isWheel) return;
  const float bend = float(message.data2 * 128 + message.data1 - 8192) / 8192;
  const float value = isBend ? (bend + 1) / 2 : float(message.data2) / 127;
  const float before = isBend ? float(event.before + 1) / 2 : float(event.before);
  for (int track = 0; track <= kGlobalTrack; ++track) {
    if (!(event.trackMask >> track & 1)) continue;
    RecordAutomationValue(track, isBend ? kPitchBendTarget : kModWheelTarget, value, event.position,
                          before);
  }
}

void SeqRecorder::RecordAutomationValue(int track, int target, float value, double beat,
                                        float before) {
  if (!mEdit.IsTrack(track) || !(IsTransportRunning() || mEdit.preCountPending)) return;
  double position = beat < 0 ? double(mEdit.plugin.transport.position) : beat;
  const SeqRange range = PlaceInRange(mEdit.PlayedRange(), position);
  const float at = float(position);

  SeqTrack& owner = mEdit.tracks[size_t(track)];
  AutomationLane& lane = FindOrAddLane(owner, target, mEdit.AutomationTargetName(target));
  if (&lane == mEdit.ActiveLane()) mEdit.selectedPoints.clear();
  lane.bypass = false;
  owner.lanesShown = true;

  // What the move passes over since the last point gives way.
  const int64_t now = iplug::Now();
  const auto last = recordedLaneKeys.find({track, target});
  const bool goesOn = last != recordedLaneKeys.end() && now - last->second.time < kLongestPause;
  const float from = goesOn ? last->second.beat : at, moved = at - from;
  const float stood = !lane.points.empty() ? lane.ValueAt(at) : before < 0 ? value : before;
  const float until = goesOn ? last->second.value : stood;
  const auto add = [&](float pointBeat, float pointValue) {
    const AutomationPoint point{pointBeat, std::clamp(pointValue, 0.0f, 1.0f), 0, CurveType::Power};
    lane.points.insert(std::upper_bound(lane.points.begin(), lane.points.end(), point, IsEarlier),
                       point);
  };
  if (goesOn && std::fabs(moved) < kHardlyMoved) {
    RemovePoints(lane, from - kAfterLast, at + kHardlyMoved);
  } else if (goesOn && moved > 0 && moved < range.Length() / 2) {
    RemovePoints(lane, from + kAfterLast, at + kHardlyMoved);
  } else if (goesOn && -moved > range.Length() / 2) {  // the loop began again
    const float earlier = lane.ValueAt(range.start - kLeap);
    RemovePoints(lane, from + kAfterLast, range.end + kHardlyMoved);
    RemovePoints(lane, range.start - kHardlyMoved, at + kHardlyMoved);
    // What plays before and after the loop stays as it was.
    if (range.start > kLeap) add(range.start - kLeap, earlier);
    if (range.end < mEdit.lengthBeats && lane.points.back().beat < range.end) {
      add(range.end - kLeap, until);
      add(range.end, last->second.stood);
    }
  } else {
    RemovePoints(lane, at - kSamePoint, at + kSamePoint);
  }
  // Until a leap all stays as it was, and the first value of any move may be one. A wheel that is
  // held tells nothing.
  const bool leaps = !goesOn || (target < 0 ? moved < 0 || moved > kWheelStep
                                            : before >= 0 && moved > kHardlyMoved);
  const float earliest = moved < 0 ? range.start : 0;  // the leap lies behind the loop's turn
  if (leaps && at > kLeap) add(std::max(at - kLeap, earliest), until);
  add(at, value);
  // Where the lane stood still up to a leap, it does so from here on.
  const auto next = std::find_if(lane.points.begin(), lane.points.end(),
                                 [at](const AutomationPoint& point) { return point.beat > at; });
  const bool leadsToLeap = next != lane.points.end() && next + 1 != lane.points.end() &&
                           next[1].beat - next->beat < 1.5f * kLeap;
  if (leadsToLeap && std::fabs(next->value - stood) <= kThinning) next->value = value;
  recordedLaneKeys[{track, target}] = {at, value, now, goesOn ? last->second.stood : stood};
  automationChanged = true;
}

void SeqRecorder::ThinRecordedAutomation(int target) {
  for (auto key = recordedLaneKeys.begin(); key != recordedLaneKeys.end();) {
    const auto [track, recorded] = key->first;
    if (target != -1 && recorded != target) {
      ++key;
      continue;
    }
    for (AutomationLane& lane : mEdit.tracks[size_t(track)].lanes) {
      if (lane.target == recorded) lane.Simplify(kThinning);
    }
    key = recordedLaneKeys.erase(key);
    automationChanged = true;
  }
  SendAutomation();
}

void SeqRecorder::SendAutomation() {
  if (!std::exchange(automationChanged, false)) return;
  mEdit.CommitRecorded(!HasUnsentNotes());
  mEdit.TellWindow();
}

}  // namespace zarvine
