// Writes an arrangement as lines of a preset's text.
#include <algorithm>

#include "framework/os/Text.h"
#include "persistence/presets/SongText.h"

namespace zarvine {

namespace {

std::string Text(float value) { return iplug::FormatG(double(value)); }

// Entries of a list stand behind one another, with commas between them.
template <typename T, typename F>
std::string List(const std::vector<T>& entries, F&& write) {
  std::string text;
  // An entry counts as the first while the text is empty, so `write` must not return an empty
  // text.
  for (const T& entry : entries) text += (text.empty() ? "" : ", ") + write(entry);
  return text;
}

// The order of the fields is that in which SongReader::Notes reads them.
std::string NoteText(const SeqNote& note) {
  return Text(note.start) + " " + Text(note.length) + " " + std::to_string(note.pitch) + " " +
         std::to_string(note.velocity);
}

// What a point has by default isn't written.
std::string PointText(const AutomationPoint& point) {
  std::string text = Text(point.beat) + " " + Text(point.value);
  if (point.curve != 0) text += " " + Text(point.curve);
  if (point.type != CurveType::Power) text += std::string(" ") + kCurveNames[size_t(point.type)];
  return text;
}

// The options stand in the order in which SongReader::Clip looks for them; in another order it
// would take one for a part of the path. The path comes last because it may hold spaces.
std::string ClipText(const SeqItem& clip) {
  return Text(clip.start) + " " + Text(clip.length) +
         (clip.offset != 0 ? " from " + Text(clip.offset) : "") +
         (clip.rate != 1 ? " rate " + Text(clip.rate) : "") + (clip.resample ? "" : " stretched") +
         (clip.reverse ? " reversed" : "") + " " + clip.filePath;
}

// Gathers the text line by line in mText. Write moves that out at its end, so a writer serves for
// one project.
class SongWriter {
 public:
  explicit SongWriter(const PresetNames& names) : mNames(names) {}

  std::string Write(const ProjectSnapshot& project) {
    Frame(project);
    // Ends before kUnusedTrack. Index 2 is written as 3, which leaves 0 free for the global track.
    for (int t = 0; t < kUnusedTrack; ++t) {
      Track(std::to_string(t == kGlobalTrack ? 0 : t + 1), project.tracks[size_t(t)]);
    }
    for (size_t t = 0; t < project.audioTracks.size(); ++t) AudioTrack(t, project.audioTracks[t]);
    return std::move(mText);
  }

 private:
  void Line(const std::string& content) { mText += content + "\n"; }

  // Leaves out what equals a fresh snapshot, so the text gives the same values only when read into
  // a project that starts with them.
  void Frame(const ProjectSnapshot& project) {
    const ProjectSnapshot fresh;
    if (project.tempo != fresh.tempo) Line("tempo " + iplug::FormatG(project.tempo));
    if (project.timeSigNumerator != 4 || project.timeSigDenominator != 4) {
      Line("meter " + std::to_string(project.timeSigNumerator) + "/" +
           std::to_string(project.timeSigDenominator));
    }
    if (project.length != fresh.length) Line("length " + Text(project.length));
    if (project.loopEnd > 0) Line("loop " + Text(project.loopStart) + " " + Text(project.loopEnd));
    for (const SeqRegion& region : project.regions) {
      Line("region " + Text(region.start) + " " + Text(region.end) + " " + region.name);
    }
  }

  void Track(const std::string& number, const TrackSlot& track) {
    if (track.muted) Line("mute " + number);
    std::vector<int> written;  // links whose notes stand already below their first item
    for (const SeqItem& item : track.items) {
      const bool isLinked = item.linkId > 0;
      Line("item " + number + " " + Text(item.start) + " " + Text(item.length) +
           (isLinked ? " link " + std::to_string(item.linkId) : ""));
      // Later items of a link get no notes line, because SongReader::Item copies the notes for
      // them. Two items with link 3 give two item lines and at most one notes line. The list
      // starts anew with each track, just as the reader searches within one track.
      if (isLinked) {
        if (std::find(written.begin(), written.end(), item.linkId) != written.end()) continue;
        written.push_back(item.linkId);
      }
      if (!item.notes.empty()) Line("notes " + List(item.notes, NoteText));
    }
    Curves(number, track.lanes);
  }

  void AudioTrack(size_t index, const AudioTrackSlot& track) {
    const std::string number = std::to_string(index + 1);
    if (index > 0 || track.gain != 1) {
      Line("audio " + number + " " + Text(track.gain) + " " + track.name);
    }
    if (track.muted) Line("mute audio " + number);
    for (const SeqItem& clip : track.clips) Line("clip " + number + " " + ClipText(clip));
    Curves("audio " + number, track.lanes);
  }

  void Curves(const std::string& track, const std::vector<AutomationLane>& lanes) {
    for (const AutomationLane& lane : lanes) {
      // SongReader::Curve fails on a name without a target, so such lanes are dropped, as are
      // those without points.
      if (lane.target == kNoTarget || lane.points.empty()) continue;
      Line("curve " + track + " " + mNames.TargetName(lane.target) + " = " +
           List(lane.points, PointText));
    }
  }

  const PresetNames& mNames;
  std::string mText;
};

}  // namespace

std::string WriteSongText(const ProjectSnapshot& project, const PresetNames& names) {
  return SongWriter(names).Write(project);
}

}  // namespace zarvine
