#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "plugin/arrangement/ProjectSnapshot.h"

namespace zarvine {

// A note as it is heard: cut by the ends of its item and of the project.
struct NoteSpan {
  double start = 0, end = 0;  // beats
  uint8_t track = 0, pitch = 0, velocity = 0;
  uint8_t sourcePitch = 0;  // the key that was played for it
};

struct BeatRange {
  double start = 0, end = 0;

  bool IsEmpty() const { return !(end > start); }
  double Length() const { return end - start; }
  double Wrap(double beat) const;  // beats from the end on go back to the start
  bool operator==(const BeatRange&) const = default;
};

// The notes of a project in the order in which they play: all that the audio thread needs of them.
struct PlaybackSchedule {
  double length = 16;                    // beats
  BeatRange loop;                        // empty: none, it goes round at the end
  int audibleMask = (1 << kTracks) - 1;  // bit t: track t sounds
  // Lane j, that of oscillator j, plays the notes of track laneTrack[j].
  std::array<int, kTracks> laneTrack = {0, 1, 2, 3, 4, 5, 6, 7, 8, 9};

  bool hasMovingCurves = false;  // one with a single point holds its value

  std::vector<NoteSpan> notes;  // by start
  std::vector<uint32_t> ends;   // the same notes by end

  // Where playing goes round: this loop, or the whole project where it is shorter than `least`.
  BeatRange RangeOf(const BeatRange& wanted, double least = 0) const;

  // The notes that have begun before a beat and end after it, the earliest first.
  template <typename F>
  void ForEachSoundingAt(double beat, F&& use) const;

  static constexpr size_t kGroup = 64;
  std::vector<double> groupEnds;  // the latest end among each `kGroup` notes, to skip them
};

PlaybackSchedule BuildPlaybackSchedule(const ProjectSnapshot& project);
bool IsAnyTrackSoloed(const ProjectSnapshot& project);  // of the audio tracks, too
// Which tracks are heard: those that are not muted, and only soloed ones where there are any.
int ComputeAudibleTrackMask(const ProjectSnapshot& project);
// Where playing begins that was asked to begin at `beat`.
double WrapBeatIntoLoop(const PlaybackSchedule& schedule, double beat);

template <typename F>
void PlaybackSchedule::ForEachSoundingAt(double beat, F&& use) const {
  for (size_t group = 0; group < groupEnds.size(); ++group) {
    const size_t first = group * kGroup;
    if (notes[first].start >= beat) break;
    if (groupEnds[group] <= beat) continue;
    for (size_t i = first; i < notes.size() && i < first + kGroup; ++i) {
      if (notes[i].start < beat && notes[i].end > beat) use(notes[i]);
    }
  }
}

}  // namespace zarvine
