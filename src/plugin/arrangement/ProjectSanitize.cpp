// Makes an edited project one that can be saved and read back.
#include <algorithm>
#include <cmath>

#include "plugin/arrangement/ProjectLimits.h"
#include "plugin/arrangement/ProjectSnapshot.h"

namespace zarvine {

namespace {

using Limits = ProjectLimits;

// NaN becomes `otherwise`.
template <typename T>
T Within(T value, T low, T high, T otherwise) {
  return value == value ? std::clamp(value, low, high) : otherwise;
}

// Ends the text at a NUL and before the limit, never inside a character.
void CutText(std::string& text, int mostBytes) {
  size_t length = std::min(text.find('\0'), text.size());
  if (length > size_t(mostBytes)) {
    length = size_t(mostBytes);
    const auto continuesCharacter = [&](size_t at) { return (uint8_t(text[at]) & 0xC0) == 0x80; };
    for (int back = 0; back < 3 && continuesCharacter(length); ++back) --length;
  }
  text.resize(length);
}

// Keeps the first `budget` of those that `repair` can keep, and takes them from the budget.
template <typename T, typename F>
void KeepValid(std::vector<T>& list, int& budget, F&& repair) {
  size_t kept = 0;
  for (T& entry : list) {
    if (budget <= 0) break;
    if (!repair(entry)) continue;
    if (&list[kept] != &entry) list[kept] = std::move(entry);
    ++kept;
    --budget;
  }
  list.resize(kept);
}

bool RepairNote(SeqNote& note) {
  if (!std::isfinite(note.start) || !std::isfinite(note.length)) return false;
  note.start = std::max(note.start, 0.0f);
  note.pitch = std::clamp(note.pitch, 0, 127);
  note.velocity = std::clamp(note.velocity, 1, 127);
  note.sourcePitch = std::clamp(note.sourcePitch, -1, 127);
  return note.length > 0 && std::isfinite(note.start + note.length);
}

bool RepairItem(SeqItem& item, int& notesLeft) {
  if (!std::isfinite(item.start) || !std::isfinite(item.length)) return false;
  item.start = std::max(item.start, 0.0f);
  if (item.start + item.length > Limits::kLastBeat) {
    item.length = Limits::kLongestProject - item.start;
  }
  item.linkId = std::clamp(item.linkId, 0, Limits::kLargestId);
  if (!(item.length > 0)) return false;
  KeepValid(item.notes, notesLeft, RepairNote);
  return true;
}

bool RepairPoint(AutomationPoint& point) {
  if (!std::isfinite(point.beat) || !std::isfinite(point.value)) return false;
  point.beat = std::clamp(point.beat, 0.0f, Limits::kLastBeat);
  point.value = std::clamp(point.value, Limits::kLowestValue, Limits::kHighestValue);
  if (!std::isfinite(point.curve)) point.curve = 0;
  if (point.type > CurveType::Instant) point.type = CurveType::Power;
  return true;
}

void RepairLane(AutomationLane& lane, int& pointsLeft) {
  CutText(lane.name, Limits::kLaneNameBytes);
  KeepValid(lane.points, pointsLeft, RepairPoint);
  if (!std::is_sorted(lane.points.begin(), lane.points.end(), IsEarlier)) {
    std::stable_sort(lane.points.begin(), lane.points.end(), IsEarlier);
  }
}

bool RepairClip(SeqItem& clip) {
  if (!std::isfinite(clip.start) || !std::isfinite(clip.length)) return false;
  clip.start = std::max(clip.start, 0.0f);
  if (!std::isfinite(clip.offset)) clip.offset = 0;
  if (!(clip.rate > Limits::kSlowestRate) || std::isinf(clip.rate)) clip.rate = 1;
  const bool hasUsefulPath = clip.filePath.size() <= size_t(Limits::kPathBytes) &&
                             clip.filePath.find('\0') == std::string::npos;
  return clip.length > 0 && std::isfinite(clip.start + clip.length) && hasUsefulPath;
}

void RepairAudioTrack(AudioTrackSlot& track, int& pointsLeft) {
  CutText(track.name, Limits::kNameBytes);
  track.gain = Within(track.gain, 0.0f, Limits::kLoudestGain, 1.0f);
  int clipsLeft = Limits::kClipsPerTrack, lanesLeft = Limits::kLanesPerAudioTrack;
  KeepValid(track.clips, clipsLeft, RepairClip);

  bool hasVolume = false, hasPan = false;
  KeepValid(track.lanes, lanesLeft, [&](AutomationLane& lane) {
    bool& isTaken = lane.target == kVolumeTarget ? hasVolume : hasPan;
    if ((lane.target != kVolumeTarget && lane.target != kPanTarget) || isTaken) return false;
    isTaken = true;
    RepairLane(lane, pointsLeft);
    return true;
  });
  track.selectedLane = std::clamp(track.selectedLane, 0, std::max(int(track.lanes.size()) - 1, 0));
}

}  // namespace

void ProjectSnapshot::Sanitize() {
  length = Within(length, Limits::kShortestProject, Limits::kLongestProject, 16.0f);
  tempo = Within(tempo, kSlowestTempo, kFastestTempo, 120.0);
  timeSigNumerator = std::clamp(timeSigNumerator, 1, Limits::kLargestTimeSignature);
  timeSigDenominator = std::clamp(timeSigDenominator, 1, Limits::kLargestTimeSignature);
  loopStart = Within(loopStart, 0.0f, length, 0.0f);
  loopEnd = Within(loopEnd, 0.0f, length, 0.0f);
  if (!(loopStart < loopEnd)) loopStart = loopEnd = 0;

  int items = Limits::kItems, lanes = Limits::kLanes;
  int notes = Limits::kNotes, points = Limits::kPoints;
  tracks[kUnusedTrack] = {};
  for (TrackSlot& track : tracks) {
    track.linkGroup = std::clamp(track.linkGroup, 0, Limits::kLargestId);
    track.manualLinkGroup = std::clamp(track.manualLinkGroup, -1, Limits::kLargestId);
    track.unlinkMask &= 0xff;
    KeepValid(track.items, items, [&](SeqItem& item) { return RepairItem(item, notes); });
    KeepValid(track.lanes, lanes, [&](AutomationLane& lane) {
      RepairLane(lane, points);
      return true;
    });
  }

  int regionsLeft = Limits::kRegions, audioTracksLeft = Limits::kAudioTracks;
  KeepValid(regions, regionsLeft, [&](SeqRegion& region) {
    CutText(region.name, Limits::kNameBytes);
    region.start = std::max(region.start, 0.0f);
    region.end = std::min(region.end, length);
    return region.start < region.end;
  });
  if (audioTracks.empty()) audioTracks = ProjectSnapshot().audioTracks;
  KeepValid(audioTracks, audioTracksLeft, [&](AudioTrackSlot& track) {
    RepairAudioTrack(track, points);
    return true;
  });
}

}  // namespace zarvine
