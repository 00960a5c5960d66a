#include "plugin/arrangement/ProjectSnapshot.h"

#include <algorithm>
#include <cmath>

namespace zarvine {

namespace {

constexpr float kSame = 1e-4f;  // values of audio tracks this close are the same

bool IsClose(float a, float b) { return std::fabs(a - b) <= kSame; }

// Compares two lists entry by entry.
template <typename T, typename F>
bool AllEqual(const std::vector<T>& a, const std::vector<T>& b, F&& isEqual) {
  return std::equal(a.begin(), a.end(), b.begin(), b.end(), isEqual);
}

bool IsSameNote(const SeqNote& a, const SeqNote& b) {
  return a.start == b.start && a.length == b.length && a.pitch == b.pitch &&
         a.velocity == b.velocity && a.sourcePitch == b.sourcePitch;
}

bool IsSameItem(const SeqItem& a, const SeqItem& b) {
  return a.start == b.start && a.length == b.length && a.linkId == b.linkId &&
         a.unlinked == b.unlinked && AllEqual(a.notes, b.notes, IsSameNote);
}

bool IsSameClip(const SeqItem& a, const SeqItem& b) {
  return IsClose(a.start, b.start) && IsClose(a.length, b.length) && IsClose(a.offset, b.offset) &&
         IsClose(a.rate, b.rate) && a.filePath == b.filePath && a.resample == b.resample &&
         a.reverse == b.reverse;
}

bool IsSameLane(const AutomationLane& a, const AutomationLane& b) { return a.HasSameCurve(b); }

bool IsSameRegion(const SeqRegion& a, const SeqRegion& b) {
  return IsClose(a.start, b.start) && IsClose(a.end, b.end) && a.name == b.name;
}

// `track` shows the lanes that `shown` does.
template <typename Track>
void KeepView(Track& track, const Track& shown) {
  track.lanesShown = shown.lanesShown;
  track.selectedLane = std::clamp(shown.selectedLane, 0, std::max(int(track.lanes.size()) - 1, 0));
}

void Quieten(std::vector<SeqItem>& items) {
  for (SeqItem& item : items) {
    item.sounding = false;
    for (SeqNote& note : item.notes) note.sounding = false;
  }
}

}  // namespace

ProjectSnapshot::ProjectSnapshot() : audioTracks(1) { audioTracks[0].name = "MIC SC"; }

bool ProjectSnapshot::IsEqual(const ProjectSnapshot& other, bool withViewAndTiming) const {
  const auto isSameAudioTrack = [&](const AudioTrackSlot& a, const AudioTrackSlot& b) {
    const bool isSameView = a.lanesShown == b.lanesShown && a.selectedLane == b.selectedLane;
    return a.name == b.name && a.muted == b.muted && a.soloed == b.soloed &&
           IsClose(a.gain, b.gain) && (isSameView || !withViewAndTiming) &&
           AllEqual(a.lanes, b.lanes, IsSameLane) && AllEqual(a.clips, b.clips, IsSameClip);
  };
  const auto isSameTrack = [&](const TrackSlot& a, const TrackSlot& b) {
    return a.muted == b.muted && a.soloed == b.soloed &&
           (a.lanesShown == b.lanesShown || !withViewAndTiming) && a.linkGroup == b.linkGroup &&
           a.manualLinkGroup == b.manualLinkGroup && a.unlinkMask == b.unlinkMask &&
           AllEqual(a.items, b.items, IsSameItem) && AllEqual(a.lanes, b.lanes, IsSameLane);
  };
  const bool isSameTiming = tempo == other.tempo && timeSigNumerator == other.timeSigNumerator &&
                            timeSigDenominator == other.timeSigDenominator;
  return length == other.length && loopStart == other.loopStart && loopEnd == other.loopEnd &&
         (isSameTiming || !withViewAndTiming) && AllEqual(regions, other.regions, IsSameRegion) &&
         AllEqual(audioTracks, other.audioTracks, isSameAudioTrack) &&
         std::equal(tracks.begin(), tracks.end(), other.tracks.begin(), isSameTrack);
}

ProjectSnapshot ProjectSnapshot::MergeForUndo(const ProjectSnapshot& current,
                                              const ProjectSnapshot& target) {
  ProjectSnapshot merged = target;
  merged.SetTempo(current.tempo);  // its clips keep their place in the music
  merged.timeSigNumerator = current.timeSigNumerator;
  merged.timeSigDenominator = current.timeSigDenominator;
  for (size_t t = 0; t < merged.audioTracks.size(); ++t) {
    AudioTrackSlot& track = merged.audioTracks[t];
    if (t < current.audioTracks.size()) KeepView(track, current.audioTracks[t]);
    Quieten(track.clips);
  }
  for (size_t t = 0; t < merged.tracks.size(); ++t) {
    KeepView(merged.tracks[t], current.tracks[t]);
    Quieten(merged.tracks[t].items);
  }
  return merged;
}

bool ProjectSnapshot::SetTempo(double bpm) {
  if (!(bpm >= kSlowestTempo && bpm <= kFastestTempo)) return false;
  const double old = tempo;
  tempo = bpm;
  if (!(old >= kSlowestTempo && old <= kFastestTempo) || std::fabs(bpm - old) <= 1e-4) return true;
  const double ratio = bpm / old;
  for (AudioTrackSlot& track : audioTracks) {
    for (SeqItem& clip : track.clips) clip.FollowTempo(ratio);
  }
  return true;
}

}  // namespace zarvine
