#include "plugin/arrangement/PlaybackSchedule.h"

#include <algorithm>
#include <cmath>

namespace zarvine {

namespace {

// A list sorted by time; entries of one time keep their order. `forEach` hands over every entry,
// and is called twice: the entries are dealt out over stretches of the project, where little is
// left to sort. That takes no memory but the list itself, and fresh memory is what costs most when
// 100,000 notes are submitted.
template <typename T, typename ForEach, typename TimeOf>
std::vector<T> SortByTime(size_t count, double length, ForEach&& forEach, TimeOf&& timeOf) {
  const size_t stretches = count / 4 + 1;
  const double perBeat = double(stretches) / length;
  const auto stretchOf = [&](const T& entry) {
    return std::min(size_t(timeOf(entry) * perBeat), stretches - 1);
  };
  std::vector<uint32_t> ends(stretches + 1);
  forEach([&](const T& entry) { ++ends[stretchOf(entry) + 1]; });
  for (size_t s = 0; s < stretches; ++s) ends[s + 1] += ends[s];
  std::vector<T> sorted(ends[stretches]);
  forEach([&](const T& entry) { sorted[ends[stretchOf(entry)]++] = entry; });

  const auto isBefore = [&](const T& a, const T& b) { return timeOf(a) < timeOf(b); };
  T* first = sorted.data();
  for (size_t s = 0; s < stretches; ++s) {
    T* const last = sorted.data() + ends[s];
    if (!std::is_sorted(first, last, isBefore)) std::stable_sort(first, last, isBefore);
    first = last;
  }
  return sorted;
}

constexpr double kSameBeat = 1e-4;  // positions are rounded

template <typename F>
void ForEachHeardNote(const ProjectSnapshot& project, F&& use) {
  for (int t = 0; t < kUnusedTrack; ++t) {
    for (const SeqItem& item : project.tracks[size_t(t)].items) {
      const double itemStart = item.start;
      const double last = std::min(itemStart + double(item.length), double(project.length));
      for (const SeqNote& note : item.notes) {
        const double start = itemStart + double(note.start);
        const double end = std::min(start + double(note.length), last);
        const int source = note.sourcePitch < 0 ? note.pitch : note.sourcePitch;
        if (end - start > kSameBeat) {
          use(NoteSpan{start, end, uint8_t(t), uint8_t(note.pitch), uint8_t(note.velocity),
                       uint8_t(source)});
        }
      }
    }
  }
}

bool HasMovingCurves(const ProjectSnapshot& project) {
  return std::any_of(project.tracks.begin(), project.tracks.end(), [](const TrackSlot& track) {
    return std::any_of(track.lanes.begin(), track.lanes.end(), [](const AutomationLane& lane) {
      return !lane.bypass && lane.points.size() > 1;
    });
  });
}

size_t CountNotes(const ProjectSnapshot& project) {
  size_t count = 0;
  for (const TrackSlot& track : project.tracks) {
    for (const SeqItem& item : track.items) count += item.notes.size();
  }
  return count;
}

}  // namespace

double BeatRange::Wrap(double beat) const {
  if (IsEmpty()) return 0;
  beat = std::max(beat, 0.0);
  return beat < end ? beat : start + std::fmod(beat - start, Length());
}

BeatRange PlaybackSchedule::RangeOf(const BeatRange& wanted, double least) const {
  const BeatRange inside{wanted.start, std::min(wanted.end, length)};
  return !inside.IsEmpty() && inside.Length() >= least ? inside : BeatRange{0, length};
}

PlaybackSchedule BuildPlaybackSchedule(const ProjectSnapshot& project) {
  PlaybackSchedule schedule;
  schedule.length = project.length;
  schedule.loop = {project.loopStart, std::min(project.loopEnd, project.length)};
  schedule.audibleMask = ComputeAudibleTrackMask(project);
  schedule.hasMovingCurves = HasMovingCurves(project);

  std::vector<NoteSpan>& notes = schedule.notes;
  notes = SortByTime<NoteSpan>(
      CountNotes(project), project.length, [&](auto&& use) { ForEachHeardNote(project, use); },
      [](const NoteSpan& note) { return note.start; });
  schedule.ends = SortByTime<uint32_t>(
      notes.size(), project.length,
      [&](auto&& use) {
        for (uint32_t i = 0; i < notes.size(); ++i) use(i);
      },
      [&](uint32_t i) { return notes[i].end; });
  // A note that ends with the start of another one lets go of its key first, or that isn't heard.
  size_t next = 0;
  for (const uint32_t i : schedule.ends) {
    while (next < notes.size() && notes[next].start < notes[i].end - kSameBeat) ++next;
    if (next < notes.size()) notes[i].end = std::min(notes[i].end, notes[next].start);
  }
  for (size_t i = 0; i < notes.size(); ++i) {
    if (i % PlaybackSchedule::kGroup == 0) schedule.groupEnds.push_back(0);
    schedule.groupEnds.back() = std::max(schedule.groupEnds.back(), notes[i].end);
  }
  return schedule;
}

bool IsAnyTrackSoloed(const ProjectSnapshot& project) {
  const auto isSoloed = [](const auto& track) { return track.soloed; };
  return std::any_of(project.tracks.begin(), project.tracks.end(), isSoloed) ||
         std::any_of(project.audioTracks.begin(), project.audioTracks.end(), isSoloed);
}

int ComputeAudibleTrackMask(const ProjectSnapshot& project) {
  const bool anySolo = IsAnyTrackSoloed(project);
  int mask = 0;
  for (int t = 0; t < kTracks; ++t) {
    const TrackSlot& track = project.tracks[size_t(t)];
    if (!track.muted && (track.soloed || !anySolo)) mask |= 1 << t;
  }
  return mask;
}

double WrapBeatIntoLoop(const PlaybackSchedule& schedule, double beat) {
  return schedule.RangeOf(schedule.loop).Wrap(beat);
}

}  // namespace zarvine
