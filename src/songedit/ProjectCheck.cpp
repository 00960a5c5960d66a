#include "songedit/ProjectCheck.h"

#include <algorithm>

#include "plugin/arrangement/ProjectLimits.h"

namespace zarvine {

using Limits = ProjectLimits;

std::string FindPassedLimit(const ProjectSnapshot& project) {
  size_t items = 0, notes = 0, lanes = 0, points = 0, clips = 0;
  bool hasLongPath = false;
  const auto countPoints = [&](const std::vector<AutomationLane>& list) {
    for (const AutomationLane& lane : list) points += lane.points.size();
  };
  for (const TrackSlot& track : project.tracks) {
    items += track.items.size();
    for (const SeqItem& item : track.items) notes += item.notes.size();
    lanes += track.lanes.size();
    countPoints(track.lanes);
  }
  for (const AudioTrackSlot& track : project.audioTracks) {
    clips = std::max(clips, track.clips.size());
    countPoints(track.lanes);
    for (const SeqItem& clip : track.clips) {
      hasLongPath |= clip.filePath.size() > size_t(Limits::kPathBytes);
    }
  }
  const struct {
    size_t count;
    int most;
    const char* what;
  } rows[] = {{items, Limits::kItems, " items"},
              {notes, Limits::kNotes, " notes"},
              {lanes, Limits::kLanes, " automation lanes"},
              {points, Limits::kPoints, " automation points"},
              {clips, Limits::kClipsPerTrack, " clips on a track"},
              {project.regions.size(), Limits::kRegions, " regions"},
              {project.audioTracks.size(), Limits::kAudioTracks, " audio tracks"}};
  for (const auto& row : rows) {
    if (row.count <= size_t(row.most)) continue;
    return "An arrangement holds at most " + std::to_string(row.most) + row.what + ".";
  }
  return hasLongPath ? "The path of this file is too long." : "";
}

}  // namespace zarvine
