/*
 * Pins down how snapshots are compared, merged for undo and moved to another tempo. Each test
 * starts from the sample project, changes some of its fields and checks which differences count or
 * survive. Two measures are used: `==`, which regards tempo and view, and HasSameContent, which
 * leaves them out.
 */
#include "plugin/arrangement/ProjectSnapshot.h"

#include <gtest/gtest.h>

#include <functional>
#include <limits>

#include "plugin/arrangement/SampleProject.h"

namespace zarvine {
namespace {

using Change = std::function<void(ProjectSnapshot&)>;

TEST(ProjectSnapshot, TellsWhatCountsAsAChange) {
  // Regions and clip rates are compared with a tolerance: 5e-5 passes unnoticed and 2e-4 counts. A
  // note's start and a point's value count even at 1e-6.
  const struct {
    const char* what;
    Change change;
    bool isContent, isChange;  // without and with view and timing
  } cases[] = {
      {"nothing", [](auto&) {}, false, false},
      {"tempo", [](auto& p) { p.tempo = 121; }, false, true},
      {"time signature", [](auto& p) { p.timeSigDenominator = 4; }, false, true},
      {"length", [](auto& p) { p.length = 17; }, true, true},
      {"region, hardly", [](auto& p) { p.regions[0].start += 5e-5f; }, false, false},
      {"region", [](auto& p) { p.regions[0].start += 2e-4f; }, true, true},
      {"clip's rate, hardly", [](auto& p) { p.audioTracks[1].clips[0].rate += 5e-5f; }, false,
       false},
      {"clip's rate", [](auto& p) { p.audioTracks[1].clips[0].rate += 2e-4f; }, true, true},
      {"a note's start", [](auto& p) { p.tracks[0].items[0].notes[0].start += 1e-6f; }, true, true},
      {"a sounding note", [](auto& p) { p.tracks[0].items[0].notes[0].sounding = true; }, false,
       false},
      {"a point", [](auto& p) { p.tracks[0].lanes[0].points[0].value += 1e-6f; }, true, true},
      {"a lane's name", [](auto& p) { p.tracks[0].lanes[0].name = "other"; }, false, false},
      {"lanes shown", [](auto& p) { p.tracks[0].lanesShown ^= true; }, false, true},
      {"lane selected", [](auto& p) { p.tracks[0].selectedLane = 1; }, false, false},
      {"audio track's lane selected", [](auto& p) { p.audioTracks[1].selectedLane = 0; }, false,
       true},
  };
  for (const auto& c : cases) {
    ProjectSnapshot changed = SampleProject();
    c.change(changed);
    EXPECT_EQ(!(changed == SampleProject()), c.isChange) << c.what;
    EXPECT_EQ(!changed.HasSameContent(SampleProject()), c.isContent) << c.what;
  }
}

TEST(ProjectSnapshot, UndoKeepsTempoAndView) {
  ProjectSnapshot current = SampleProject();
  current.tempo = 90;
  current.tracks[0].lanesShown = false;
  // The target's track has two lanes, so 5 has to be brought down to 1, the last index.
  current.tracks[0].selectedLane = 5;
  // Without the vocals in the current project there is no view of them to keep, so their selected
  // lane comes from the target.
  current.audioTracks.resize(1);
  ProjectSnapshot target = SampleProject();
  target.tracks[0].items[0].notes[0].sounding = target.audioTracks[1].clips[0].sounding = true;

  const ProjectSnapshot merged = ProjectSnapshot::MergeForUndo(current, target);
  ProjectSnapshot inTime = target;
  // The target's clip has to follow the tempo that is kept: from 100 to 90 its rate goes from 2.5
  // to 2.25 and its offset from 0.5 to 0.45.
  inTime.SetTempo(90);
  EXPECT_TRUE(merged.HasSameContent(inTime));
  EXPECT_EQ(merged.tempo, 90);
  EXPECT_FALSE(merged.tracks[0].lanesShown);
  EXPECT_EQ(merged.tracks[0].selectedLane, int(target.tracks[0].lanes.size()) - 1);
  EXPECT_EQ(merged.audioTracks[1].selectedLane, target.audioTracks[1].selectedLane);
  EXPECT_FALSE(merged.tracks[0].items[0].notes[0].sounding);
  EXPECT_FALSE(merged.audioTracks[1].clips[0].sounding);
}

TEST(ProjectSnapshot, ClipsFollowTheTempo) {
  ProjectSnapshot project = SampleProject();
  SeqItem& clip = project.audioTracks[1].clips[0];
  // Rate and offset are multiplied by to / from. A rate of 0.0005 is taken as 1 first, hence 0.5
  // at half the tempo; 80 * 4 stops at 100, while the offset still gets the full factor. A change
  // of 0.00005 sets the tempo but leaves the clip alone, and 400 is refused with nothing changed.
  const struct {
    double from, to;
    float rate, offset;        // before
    float newRate, newOffset;  // after
  } cases[] = {
      {120, 240, 1, 2, 2, 4},       {120, 60, 0.0005f, 2, 0.5f, 1}, {60, 240, 80, 1, 100, 4},
      {120, 120.00005, 1, 2, 1, 2}, {120, 400, 1, 2, 1, 2},         {120, 60, 1, -2, 0.5f, -1},
  };
  for (const auto& c : cases) {
    project.tempo = c.from;
    clip.rate = c.rate;
    clip.offset = c.offset;
    EXPECT_EQ(project.SetTempo(c.to), c.to <= 360);
    EXPECT_EQ(project.tempo, c.to <= 360 ? c.to : c.from);
    EXPECT_FLOAT_EQ(clip.rate, c.newRate) << c.to;
    EXPECT_FLOAT_EQ(clip.offset, c.newOffset) << c.to;
  }
  EXPECT_FALSE(project.SetTempo(std::numeric_limits<double>::quiet_NaN()));
}

}  // namespace
}  // namespace zarvine
