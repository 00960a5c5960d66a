/*
 * Checks that a project written as bytes reads back as it should: from layouts 1 to 15, from
 * arbitrary editing states and from damaged blocks. OldWriter lays a snapshot out as a given
 * layout did, and Expected tells what the reader has to make of it. The Any functions draw good
 * and bad values from a generator with a fixed seed, so a failing round comes again on the next
 * run.
 */
#include <gtest/gtest.h>

#include <functional>
#include <limits>
#include <random>

#include "plugin/arrangement/PlaybackSchedule.h"
#include "plugin/arrangement/ProjectLimits.h"
#include "plugin/arrangement/SampleProject.h"

namespace zarvine {
namespace {

using iplug::ByteChunk;
constexpr float kNaN = std::numeric_limits<float>::quiet_NaN();
constexpr float kInfinity = std::numeric_limits<float>::infinity();

// Writes a project as an older version of the program did.
class OldWriter {
 public:
  // The whole block is written here, so `out` is complete once the object exists. The order of the
  // calls is the layout, and later fields stand amid older ones, so each condition has to stay in
  // its place.
  OldWriter(const ProjectSnapshot& p, int version) : v(version) {
    out.Append("QESM", 4);
    Put<int32_t>(v);
    Put<float>(p.length);
    Put<double>(p.tempo);
    if (v >= 3) Put<float>(p.loopStart), Put<float>(p.loopEnd);
    if (v >= 14) Put<int32_t>(p.timeSigNumerator), Put<int32_t>(p.timeSigDenominator);
    // Layout 1 has nine tracks: those at 0 to 7, then the one at 9. Nothing is written for index
    // 8, and no count tells how many follow.
    for (int t = 0; t < (v == 1 ? 8 : 10); ++t) Track(p.tracks[size_t(t)]);
    if (v == 1) Track(p.tracks[9]);
    if (v >= 5) {
      Put<int32_t>(int32_t(p.regions.size()));
      for (const SeqRegion& r : p.regions) {
        Put<float>(r.start), Put<float>(r.end), out.PutString(r.name);
      }
    }
    if (v >= 6) {
      // Layouts 6 to 11 need a project with at least one audio track, as the subtraction below
      // would wrap at none. With two tracks they write the count 1 and then the track at index 1.
      const size_t first = v >= 12 ? 0 : 1;  // the microphone's track was elsewhere
      Put<int32_t>(int32_t(p.audioTracks.size() - first));
      for (size_t t = first; t < p.audioTracks.size(); ++t) AudioTrack(p.audioTracks[t]);
    }
  }
  ByteChunk out;

 private:
  template <typename T>
  void Put(T value) {
    out.Put(value);
  }
  // Both counts stand before the first item, while the lanes themselves follow the last one, so a
  // reader has to keep the lane count until it is through the items.
  void Track(const TrackSlot& track) {
    Put(track.muted), Put(track.soloed);
    if (v >= 2) Put(track.lanesShown), Put(track.selectedLane);
    if (v >= 4) Put(track.linkGroup);
    if (v >= 15) Put(track.manualLinkGroup), Put(uint8_t(track.unlinkMask));
    Put(int32_t(track.items.size()));
    if (v >= 2) Put(int32_t(track.lanes.size()));
    for (const SeqItem& item : track.items) {
      Put(item.start), Put(item.length), Put(item.linkId), Put(item.unlinked);
      Put(int32_t(item.notes.size()));
      for (const SeqNote& n : item.notes) {
        Put(n.start), Put(n.length), Put(n.pitch), Put(n.velocity), Put(n.sourcePitch);
      }
    }
    if (v >= 2) Lanes(track.lanes);
  }
  void Lanes(const std::vector<AutomationLane>& lanes) {
    for (const AutomationLane& lane : lanes) {
      Put(lane.target), Put(lane.bypass), out.PutString(lane.name);
      Put(int32_t(lane.points.size()));
      for (const AutomationPoint& point : lane.points) {
        Put(point.beat), Put(point.value), Put(point.curve);
        if (v >= 7) Put(point.type);
      }
    }
  }
  void AudioTrack(const AudioTrackSlot& track) {
    out.PutString(track.name);
    Put(track.muted), Put(track.soloed), Put(track.gain), Put(int32_t(track.clips.size()));
    for (const SeqItem& clip : track.clips) {
      Put(clip.start), Put(clip.length), Put(clip.offset), Put(clip.rate);
      if (v >= 9) Put(clip.resample);
      if (v >= 11) Put(clip.reverse);
      out.PutString(clip.filePath);
    }
    if (v < 13) return;
    Put(track.lanesShown), Put(track.selectedLane), Put(int32_t(track.lanes.size()));
    Lanes(track.lanes);
  }

  const int v;
};

// A project that every version can hold, with a microphone track where older ones had it.
ProjectSnapshot OldProject() {
  ProjectSnapshot project = SampleProject();
  // In the sample this note runs from 1 to 6 in an item of length 4. Layout 7 refuses a note that
  // passes its item, so here it ends at 3.
  for (SeqItem& item : project.tracks[0].items) item.notes[1].length = 2;
  project.tracks[kUnusedTrack].muted = true;
  project.tracks[kUnusedTrack].items.resize(2);
  return project;
}

// What a version gives back of it.
ProjectSnapshot Expected(int version) {
  ProjectSnapshot p = OldProject();
  // This refers into the vector that shrinks to one element below version 6, so the lines that use
  // it have to stay above that resize.
  AudioTrackSlot& vocals = p.audioTracks[1];
  if (version < 15) {
    for (TrackSlot& track : p.tracks) track.manualLinkGroup = -1, track.unlinkMask = 0;
  }
  if (version < 14) p.timeSigNumerator = p.timeSigDenominator = 4;
  if (version < 13) vocals.lanes.clear(), vocals.lanesShown = false, vocals.selectedLane = 0;
  // Blocks before 12 don't hold the first audio track, so the reader supplies it, muted.
  if (version < 12) p.audioTracks[0].muted = true;
  if (version < 11) vocals.clips[0].reverse = false;
  // The clip has rate 2.5 and resample off. Version 9 stores both, yet the rate has to come back
  // as 1. Below 9 resample isn't stored and comes back on, with the rate kept at 2.5.
  if (version == 9) vocals.clips[0].rate = 1;
  if (version < 9) vocals.clips[0].resample = true;
  if (version < 7) {
    for (AutomationPoint& point : p.tracks[0].lanes[0].points) point.type = CurveType::Power;
  }
  if (version < 6) p.audioTracks.resize(1);
  if (version < 5) p.regions.clear();
  if (version < 4) p.tracks[0].linkGroup = 0;
  if (version < 3) p.loopStart = p.loopEnd = 0;
  if (version < 2) {
    p.tracks[0].lanes.clear(), p.tracks[0].lanesShown = false;
    p.tracks[kGlobalTrack] = {};
  }
  p.tracks[kUnusedTrack] = {};
  return p;
}

// `read` starts as the sample project, so whatever the reader failed to reset would show. The
// numbers before and behind the block show that it may lie amid other data and that the result is
// a position, not a length.
TEST(ProjectChunk, ADefaultProjectIsSmallAndComesBack) {
  ByteChunk chunk;
  chunk.Put(int32_t(0));
  ProjectSnapshot::WriteChunk(chunk, {});
  EXPECT_EQ(chunk.Size(), 4 + 313);
  chunk.Put(int32_t(0));
  ProjectSnapshot read = SampleProject();
  EXPECT_EQ(ProjectSnapshot::ReadChunk(chunk, 4, read), 4 + 313);
  EXPECT_TRUE(read == ProjectSnapshot());
}

// ReadChunk tells three outcomes apart: the given position if no block starts there, -1 if the
// block is refused or the position is negative, and otherwise the position behind the block.
TEST(ProjectChunk, TellsWhereNoneIs) {
  ByteChunk chunk;
  chunk.Append("QESN123", 7);
  ProjectSnapshot read = SampleProject();
  EXPECT_EQ(ProjectSnapshot::ReadChunk(chunk, 0, read), 0);
  EXPECT_TRUE(read == ProjectSnapshot());
  EXPECT_EQ(ProjectSnapshot::ReadChunk(chunk, 4, read), 4);
  EXPECT_EQ(ProjectSnapshot::ReadChunk(chunk, -1, read), -1);
}

TEST(ProjectChunk, ReadsEveryVersion) {
  for (int version = 1; version <= 15; ++version) {
    const ByteChunk chunk = OldWriter(OldProject(), version).out;
    ProjectSnapshot read;
    EXPECT_EQ(ProjectSnapshot::ReadChunk(chunk, 0, read), chunk.Size()) << version;
    EXPECT_TRUE(read == Expected(version)) << version;
  }
  // The newest is what is written.
  ByteChunk newest;
  // If WriteChunk changes what it writes for the sample, this comparison fails until OldWriter
  // follows.
  ProjectSnapshot::WriteChunk(newest, SampleProject());
  const ByteChunk old = OldWriter(SampleProject(), 15).out;
  EXPECT_TRUE(std::equal(newest.Data(), newest.Data() + newest.Size(), old.Data(),
                         old.Data() + old.Size()));
}

TEST(ProjectChunk, RefusesWhatCannotBe) {
  // Tells whether the changed project was accepted, and checks that the block was either read to
  // its end or refused with nothing of it taken over.
  const auto result = [](int version, const std::function<void(ProjectSnapshot&)>& change) {
    ProjectSnapshot project = OldProject();
    change(project);
    const ByteChunk chunk = OldWriter(project, version).out;
    ProjectSnapshot read = SampleProject();
    const int end = ProjectSnapshot::ReadChunk(chunk, 0, read);
    EXPECT_TRUE(end == chunk.Size() || (end == -1 && read == ProjectSnapshot()));
    return end >= 0;
  };
  const auto setLoop = [](float start, float end) {
    return [=](ProjectSnapshot& p) { p.loopStart = start, p.loopEnd = end; };
  };
  // "Once" and "now" show where a rule changed: a note ending at 4.002 in an item of length 4 is
  // refused in layout 7 and accepted in 8. The item limit holds for the whole project: track 0 and
  // the unused track have two each, so 8188 more on track 3 make exactly 8192. Of the points,
  // three in the first lane and one of the vocals are taken off.
  const struct {
    const char* what;
    int version;
    bool accepted;
    std::function<void(ProjectSnapshot&)> change;
  } cases[] = {
      {"short, once", 13, false, [](auto& p) { p.length = 2, p.loopEnd = 0, p.loopStart = 0; }},
      {"short, now", 14, true,
       [](auto& p) { p.length = 1 / 32.0f, p.loopEnd = p.loopStart = 0, p.regions.clear(); }},
      {"no loop", 15, true, setLoop(0, 0)},
      {"loop backwards", 15, false, setLoop(2, 0)},
      {"empty loop", 15, false, setLoop(4, 4)},
      {"loop past the end", 15, false, setLoop(0, 40)},
      {"tempo too slow", 15, false, [](auto& p) { p.tempo = 19.99; }},
      {"tempo NaN", 15, false, [](auto& p) { p.tempo = double(kNaN); }},
      {"note past its item, once", 7, false,
       [](auto& p) { p.tracks[0].items[0].notes[0].length = 4.002f; }},
      {"note past its item, now", 8, true,
       [](auto& p) { p.tracks[0].items[0].notes[0].length = 4.002f; }},
      {"link id", 15, false, [](auto& p) { p.tracks[0].items[0].linkId = -1; }},
      {"link group to derive", 15, true, [](auto& p) { p.tracks[0].manualLinkGroup = -1; }},
      {"one lane twice", 15, false,
       [](auto& p) { p.audioTracks[1].lanes[1].target = kVolumeTarget; }},
      {"a parameter on an audio track", 15, false,
       [](auto& p) { p.audioTracks[1].lanes[1].target = 0; }},
      {"no audio track, now", 12, false, [](auto& p) { p.audioTracks.clear(); }},
      {"no audio track, once", 11, true, [](auto& p) { p.audioTracks.resize(1); }},
      {"all items", 15, true, [](auto& p) { p.tracks[3].items.resize(8192 - 2 - 2); }},
      {"an item too many", 15, false, [](auto& p) { p.tracks[3].items.resize(8192 - 2 - 2 + 1); }},
      {"a lane too many", 15, false, [](auto& p) { p.tracks[3].lanes.resize(1024 - 2 + 1); }},
      {"a point too many", 15, false,
       [](auto& p) { p.tracks[0].lanes[1].points.resize(65536 - 4 + 1); }},
      {"a note too many", 15, false,
       [](auto& p) { p.tracks[0].items[0].notes.resize(131072 - 2 + 1); }},
  };
  for (const auto& c : cases) EXPECT_EQ(result(c.version, c.change), c.accepted) << c.what;
}

TEST(ProjectChunk, SortsPointsAndKeepsTheOrderOfSteps) {
  ProjectSnapshot project;
  project.tracks[0].lanes.resize(1);
  // OldWriter writes the points as they stand, so the reader has to sort them. The two at beat 1
  // form a step from 0.1 to 0.3, which an unstable sort could turn round.
  project.tracks[0].lanes[0].points = {{3, 0}, {1, 0.1f}, {2, 0.2f}, {1, 0.3f}};
  ProjectSnapshot read;
  ProjectSnapshot::ReadChunk(OldWriter(project, 15).out, 0, read);
  EXPECT_EQ(read.tracks[0].lanes.at(0).points,
            (std::vector<AutomationPoint>{{1, 0.1f}, {1, 0.3f}, {2, 0.2f}, {3, 0}}));
}

// ---- Whatever editing makes can be saved

template <typename T>
T Pick(std::mt19937& random, std::initializer_list<T> values) {
  return values.begin()[random() % values.size()];
}

// Plain beats stand beside values that upset arithmetic: doubling 3.4e38 overflows to infinity,
// and NaN fails both `<` and `>`.
float AnyNumber(std::mt19937& random) {
  return Pick(random, {0.0f, 1.0f, 0.5f, -1.0f, 3.0f, 511.9f, 512.001f, 600.0f, 1e-9f, 1e30f,
                       3.4e38f, kInfinity, -kInfinity, kNaN});
}

std::string AnyText(std::mt19937& random) {
  std::string text;
  // This is a lower bound: the pieces have one, two or four bytes, so a text may run up to three
  // bytes longer. A limit can thus fall within a character, and a lone 0x80 isn't valid UTF-8 at
  // all.
  const size_t bytes = Pick<size_t>(random, {0, 5, 62, 70, 300, 1030});
  while (text.size() < bytes) text += Pick<const char*>(random, {"a", "é", "𝄞", "\x80"});
  if (random() % 20 == 0) text += std::string(3, '\0') + "b";
  return text;
}

int AnyWhole(std::mt19937& random) {
  return Pick(random, {0, 1, -1, -2, -3, 60, 127, 128, 1'000'000'001, -2'000'000'000});
}

std::vector<AutomationLane> AnyLanes(std::mt19937& random) {
  std::vector<AutomationLane> lanes(random() % 4);
  for (AutomationLane& lane : lanes) {
    lane.target = AnyWhole(random);
    lane.name = AnyText(random);
    lane.points.resize(random() % 5);
    for (AutomationPoint& point : lane.points) {
      point = {AnyNumber(random), AnyNumber(random), AnyNumber(random), CurveType(random() % 6)};
    }
  }
  return lanes;
}

// Fills the fields of notes and of clips alike, since one type serves both, so a track's item may
// carry a file path and a clip may carry notes.
std::vector<SeqItem> AnyItems(std::mt19937& random) {
  std::vector<SeqItem> items(random() % 4);
  for (SeqItem& item : items) {
    item.start = AnyNumber(random);
    item.length = AnyNumber(random);
    item.linkId = AnyWhole(random);
    item.offset = AnyNumber(random);
    item.rate = AnyNumber(random);
    item.filePath = AnyText(random);
    item.notes.resize(random() % 4);
    for (SeqNote& note : item.notes) {
      note = {AnyNumber(random), AnyNumber(random), AnyWhole(random), AnyWhole(random),
              AnyWhole(random)};
    }
  }
  return items;
}

ProjectSnapshot AnyProject(std::mt19937& random) {
  ProjectSnapshot project;
  project.length = AnyNumber(random);
  project.loopStart = AnyNumber(random);
  project.loopEnd = AnyNumber(random);
  project.tempo = AnyNumber(random);
  project.timeSigNumerator = AnyWhole(random);
  project.timeSigDenominator = AnyWhole(random);
  for (TrackSlot& track : project.tracks) {
    track.selectedLane = AnyWhole(random);
    track.linkGroup = AnyWhole(random);
    track.manualLinkGroup = AnyWhole(random);
    track.unlinkMask = AnyWhole(random);
    track.items = AnyItems(random);
    track.lanes = AnyLanes(random);
  }
  project.regions.resize(random() % 4);
  for (SeqRegion& region : project.regions) {
    region = {AnyNumber(random), AnyNumber(random), AnyText(random)};
  }
  // There may be none, though layout 12 refuses a block without an audio track. What is written
  // has to be readable all the same.
  project.audioTracks.resize(random() % 4);
  for (AudioTrackSlot& track : project.audioTracks) {
    track.name = AnyText(random);
    track.gain = AnyNumber(random);
    track.selectedLane = AnyWhole(random);
    track.clips = AnyItems(random);
    track.lanes = AnyLanes(random);
  }
  return project;
}

TEST(ProjectChunk, EverythingThatEditingMakesReadsBack) {
  std::mt19937 random(5);
  for (int i = 0; i < 3000; ++i) {
    // The generator runs on from round to round, so repeating round i takes the rounds before it
    // too.
    ProjectSnapshot project = AnyProject(random);
    ByteChunk chunk;
    // Sanitize hasn't run yet, so WriteChunk has to mend the values itself, with the same result
    // as Sanitize below.
    ProjectSnapshot::WriteChunk(chunk, project);
    ProjectSnapshot read;
    ASSERT_EQ(ProjectSnapshot::ReadChunk(chunk, 0, read), chunk.Size()) << i;
    project.Sanitize();
    ASSERT_TRUE(read == project) << i;
  }
}

TEST(ProjectChunk, SanitizingKeepsWhatIsUseful) {
  ProjectSnapshot project = SampleProject();
  project.Sanitize();
  EXPECT_TRUE(project == SampleProject()) << "nothing to do";

  // The loop's end at 12 and the second region's end at 16 now lie past the length, and both are
  // pulled back to 10.
  project.length = 10;  // shortened by the user
  project.audioTracks[1].selectedLane = -1;
  // 63 letters and a character of two bytes make 65 bytes. The character goes as a whole, as half
  // of it would be broken UTF-8.
  project.regions[0].name = std::string(63, 'x') + "é";
  AutomationLane& lane = project.tracks[0].lanes[1];
  // The lane before this one has 3 points that count first, so kPoints - 3 remain here.
  lane.points.resize(70'000);
  project.audioTracks[1].clips.push_back(project.audioTracks[1].clips[0]);
  // A shortened path would name another file, so the clip itself goes and the copy added above
  // remains.
  project.audioTracks[1].clips[0].filePath.assign(1025, 'p');
  project.Sanitize();
  EXPECT_EQ(project.loopEnd, 10);
  EXPECT_EQ(project.regions.at(1).end, 10);
  EXPECT_EQ(project.audioTracks[1].selectedLane, 0);
  EXPECT_EQ(project.regions[0].name, std::string(63, 'x'));
  EXPECT_EQ(lane.points.size(), size_t(ProjectLimits::kPoints) - 3);
  EXPECT_EQ(project.audioTracks[1].clips.size(), 1u);
}

// Cut and altered blocks give a whole project or none.
TEST(ProjectChunk, SurvivesDamage) {
  std::vector<ByteChunk> blocks;
  for (int version = 1; version <= 15; ++version) {
    blocks.push_back(OldWriter(OldProject(), version).out);
  }
  std::mt19937 random(7);
  int whole = 0;
  for (int i = 0; i < 100'000; ++i) {
    ByteChunk chunk = blocks[random() % blocks.size()];
    // About one block in four loses at least a byte and may become empty, which is why the loop
    // below looks at the size before dividing by it.
    if (random() % 4 == 0) chunk.Resize(int(random() % unsigned(chunk.Size())));
    for (unsigned n = random() % 4; n > 0 && chunk.Size() > 0; --n) {
      const size_t at = random() % unsigned(chunk.Size());
      chunk.Data()[at] = Pick<uint8_t>(random, {0, 1, 0x7f, 0x80, 0xff, uint8_t(random())});
    }
    ProjectSnapshot read = SampleProject();
    const int end = ProjectSnapshot::ReadChunk(chunk, 0, read);
    if (end <= 0) {
      ASSERT_TRUE(read == ProjectSnapshot()) << i;
      continue;
    }
    ++whole;
    ASSERT_LE(end, chunk.Size());
    ProjectSnapshot sane = read;
    sane.Sanitize();
    ASSERT_TRUE(sane == read) << i;
    // What was accepted must also be fit for playback, with as many ends as notes.
    const PlaybackSchedule schedule = BuildPlaybackSchedule(read);
    ASSERT_EQ(schedule.notes.size(), schedule.ends.size());
  }
  // Without this the test would also pass if the reader refused all blocks.
  EXPECT_GT(whole, 10'000);
}

}  // namespace
}  // namespace zarvine
