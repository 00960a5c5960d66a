/*
 * Checks the schedule that is built from a project for playback: which notes are in it, cut to
 * where they are heard, and in what order. The order matters because notes are sorted by start and
 * `ends` holds their indices sorted by end. The mask of audible tracks and the wrapping of beats
 * are checked on their own.
 */
#include "plugin/arrangement/PlaybackSchedule.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

namespace zarvine {
namespace {

SeqItem Item(float start, float length, std::vector<SeqNote> notes) {
  SeqItem item;
  item.start = start;
  item.length = length;
  item.notes = std::move(notes);
  return item;
}

std::vector<std::pair<double, double>> Spans(const PlaybackSchedule& schedule) {
  std::vector<std::pair<double, double>> spans;
  for (const NoteSpan& note : schedule.notes) spans.push_back({note.start, note.end});
  return spans;
}

TEST(PlaybackSchedule, CutsNotesWhereTheyAreNotHeard) {
  ProjectSnapshot project;
  // The first item ends at 12, so its note from 11 to 13 is cut and the one at 12 is left out. The
  // project ends at 16, which does the same to the second item's notes.
  project.tracks[0].items = {Item(8, 4, {{3, 2}, {4, 1}, {1, 1}}), Item(15, 4, {{0, 3}, {1, 1}})};
  project.tracks[kGlobalTrack].items = {Item(0, 1, {{0, 1}})};
  project.tracks[kUnusedTrack].items = {Item(0, 1, {{0, 1}})};
  EXPECT_EQ(Spans(BuildPlaybackSchedule(project)),
            (std::vector<std::pair<double, double>>{{0, 1}, {9, 10}, {11, 12}, {15, 16}}));
}

TEST(PlaybackSchedule, IsInOrderWhateverTheProject) {
  ProjectSnapshot project;
  project.length = 512;
  // A fixed seed gives the same project in every run.
  std::mt19937 random(3);
  for (int i = 0; i < 40; ++i) {
    SeqItem item = Item(float(random() % 500), 12, {});
    for (int n = 0; n < 250; ++n) {
      // Many start at the same time.
      const float start = random() % 2 ? 1 : float(random() % 1000) / 100;
      item.notes.push_back({start, float(1 + random() % 300) / 100, int(random() % 128)});
    }
    project.tracks[random() % 9].items.push_back(item);
  }
  const PlaybackSchedule schedule = BuildPlaybackSchedule(project);
  const std::vector<NoteSpan>& notes = schedule.notes;
  ASSERT_GT(notes.size(), 9000u);
  EXPECT_TRUE(std::is_sorted(notes.begin(), notes.end(),
                             [](const auto& a, const auto& b) { return a.start < b.start; }));
  EXPECT_TRUE(std::is_sorted(schedule.ends.begin(), schedule.ends.end(),
                             [&](auto a, auto b) { return notes[a].end < notes[b].end; }));
  for (double beat = 0; beat < 512; beat += 3.7) {
    int found = 0;
    schedule.ForEachSoundingAt(beat, [&](const NoteSpan&) { ++found; });
    // The slow but plain count is the measure. A note that starts or ends exactly at the beat is
    // not counted as sounding.
    EXPECT_EQ(found, std::count_if(notes.begin(), notes.end(), [&](const NoteSpan& note) {
                return note.start < beat && beat < note.end;
              }));
  }
}

TEST(PlaybackSchedule, KnowsWhichTracksAreHeard) {
  ProjectSnapshot project;
  // Ten tracks, one bit each. Muting track 5 takes away 32, and a solo on track 3 leaves only 8. A
  // solo on an audio track silences the note tracks as well.
  EXPECT_EQ(ComputeAudibleTrackMask(project), 1023);
  project.tracks[5].muted = true;
  EXPECT_EQ(ComputeAudibleTrackMask(project), 1023 - 32);
  project.tracks[3].soloed = true;
  EXPECT_EQ(ComputeAudibleTrackMask(project), 8);
  project.tracks[3].soloed = false;
  project.audioTracks[0].soloed = true;
  EXPECT_EQ(ComputeAudibleTrackMask(project), 0);
}

TEST(PlaybackSchedule, WrapsBeatsIntoTheLoop) {
  PlaybackSchedule schedule;
  schedule.loop = {4, 8};
  // Beats before the loop stay, so that playback can run into it, though none goes below 0. From
  // the end on they wrap: 13 is 5 behind the start plus 4, hence 5.
  const double cases[][2] = {{2, 2}, {-1, 0}, {7.5, 7.5}, {8, 4}, {13, 5}};
  for (const auto& [beat, wrapped] : cases) EXPECT_EQ(WrapBeatIntoLoop(schedule, beat), wrapped);
  schedule.loop = {};
  EXPECT_EQ(WrapBeatIntoLoop(schedule, 20), 4) << "the whole project";
  schedule.length = 0;
  EXPECT_EQ(WrapBeatIntoLoop(schedule, 20), 0);
}

}  // namespace
}  // namespace zarvine
