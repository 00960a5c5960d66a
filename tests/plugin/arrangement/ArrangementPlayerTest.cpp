/*
 * Drives an ArrangementPlayer block by block through small projects and compares note events,
 * positions and the beat of each frame with values worked out by hand. Played owns the player: its
 * callback writes starts and ends into a log, with frames counted from the start of the test, and
 * Events() hands the log out and empties it. A test starts the player, queues jumps, loops or
 * edits, and then runs it, since the expected changes are heard from the next block on. Several
 * tests repeat this with other block sizes, because the result must not depend on them.
 */
#include "plugin/arrangement/ArrangementPlayer.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace zarvine {
namespace {

constexpr double kRate = 48000;
constexpr int kBeat = 24000;  // frames at 120 BPM
constexpr int kBlockSizes[] = {1, 64, 480, 4096};

// What arrives of a project, with the frames since the start of the test.
class Played {
 public:
  explicit Played(const ProjectSnapshot& project) { Submit(project); }

  void Submit(const ProjectSnapshot& project) {
    PlaybackSchedule schedule = BuildPlaybackSchedule(project);
    player.ExchangeSchedule(schedule);
  }
  void Run(int frames, int blockSize = 480, double tempo = 120) {
    while (frames > 0) {
      const int block = std::min(frames, blockSize);
      jumps += player.Advance(block, kRate, tempo).isJump;
      // A run may end in a shorter block, such as 100 frames after whole blocks of 480, so only
      // the first `block` beats are taken.
      beats.insert(beats.end(), player.Beats().begin(), player.Beats().begin() + block);
      // Raised only after Advance, because the callback adds its offset to the frame at which the
      // block began.
      frame += block;
      frames -= block;
    }
  }
  // Since the last call: "lane:key+frame" for a start, "-" for an end.
  std::string Events() {
    std::string text = std::move(log);
    // A moved-from string has no guaranteed content, so it is emptied by hand.
    log.clear();
    if (!text.empty()) text.pop_back();
    return text;
  }

  int64_t frame = 0;
  int jumps = 0;
  std::string log;
  std::vector<double> beats;  // of each frame
  // The callback holds `this`, so a Played has to stay where it was made; a copy would log into
  // the first one.
  ArrangementPlayer player{[this](const LaneNote& note, int offset) {
    log += std::to_string(note.lane) + ":" + std::to_string(note.pitch) +
           (note.noteOn ? "+" : "-") + std::to_string(frame + offset) + " ";
  }};
};

// One item on track 0 covers the whole project, so beats in the item are beats of the project.
// With both loop bounds 0 the tests count on the whole length, 16 beats, repeating.
ProjectSnapshot Project(std::vector<SeqNote> notes, float loopStart = 0, float loopEnd = 0) {
  ProjectSnapshot project;
  project.loopStart = loopStart;
  project.loopEnd = loopEnd;
  SeqItem item;
  item.length = project.length;
  item.notes = std::move(notes);
  project.tracks[0].items = {item};
  return project;
}

TEST(ArrangementPlayer, PlaysToTheFrameInBlocksOfAnySize) {
  for (int size : kBlockSizes) {
    Played played(Project({{1, 0.5f, 60}, {1.5f, 1, 60}, {2, 1, 60}, {3, 1, 61}}));
    played.player.Start(0);
    played.Run(5 * kBeat, size);
    // At frame 36000 one 60 ends and the next begins. The end has to come first, or it would
    // silence the new note.
    EXPECT_EQ(played.Events(), "0:60+24000 0:60-36000 0:60+36000 0:60-72000 0:61+72000 0:61-96000")
        << size;
    for (int f = 0; f < 5 * kBeat; ++f) ASSERT_NEAR(played.beats[size_t(f)], f / 24000.0, 1e-9);
  }
}

// A loop whose length is no whole number of frames, notes across its ends, another tempo on the
// way.
TEST(ArrangementPlayer, LoopsAreTheSameInBlocksOfAnySize) {
  std::string expected;
  std::vector<double> beats;
  for (int size : kBlockSizes) {
    // At 117.3 BPM a beat is about 24552.4 frames, so a pass of 1.31 beats takes about 32163.7.
    // Rounding each pass to whole frames would drift.
    Played played(Project(
        {{0.5f, 0.7f, 50}, {1.1f, 0.3f, 60}, {1.1f, 8, 64}, {1.9f, 0.4f, 60}, {2.3f, 1, 62}}, 1.1f,
        2.41f));
    played.player.Start(0);
    played.Run(4096 * 70, size, 117.3);
    played.Run(4096 * 30, size, 140.1);
    const std::string events = played.Events();
    // The first size, single frames, sets what the others must match exactly, beats included.
    if (expected.empty()) expected = events, beats = played.beats;
    EXPECT_EQ(events, expected) << size;
    EXPECT_EQ(played.beats, beats) << size;
    const double position = played.player.Position();
    EXPECT_TRUE(position >= 1.1f && position < 2.41f);
  }
  EXPECT_GT(expected.size(), 1000u);
}

TEST(ArrangementPlayer, NotesAtTheEndsOfALoopSoundOnceAPass) {
  // The player starts at 6 and reaches the loop's end at frame 48000. There 65 is cut short, and
  // 64, which began before the loop, starts again with 60. The run stops right before frame
  // 168000, where both would end a third time.
  Played played(Project({{4, 1, 60}, {7, 1, 62}, {3, 2, 64}, {7.5f, 2, 65}}, 4, 8));
  played.player.Start(6);
  played.Run(7 * kBeat);
  EXPECT_EQ(played.Events(),
            "0:62+24000 0:65+36000 0:62-48000 0:65-48000 0:64+48000 0:60+48000 0:64-72000 "
            "0:60-72000 0:62+120000 0:65+132000 0:62-144000 0:65-144000 0:64+144000 0:60+144000");
}

TEST(ArrangementPlayer, StartsInTheMiddleOfNotesAndEndsThem) {
  Played played(Project({{0, 8, 60}, {2, 4, 60}, {3, 1, 61}}));
  played.player.Start(3);
  played.Run(100);
  // Two notes of pitch 60 sound at beat 3, yet the lane gets a single start and later a single
  // end.
  EXPECT_EQ(played.Events(), "0:60+0 0:61+0");
  // The argument is a beat to rest at, wrapped into the project: 37 - 2 * 16 = 5. The notes end at
  // once, at frame 100.
  played.player.Stop(37);
  EXPECT_EQ(played.Events(), "0:60-100 0:61-100");
  EXPECT_EQ(played.player.Position(), 5);
  played.Run(100);
  EXPECT_EQ(played.Events(), "");
  EXPECT_EQ(played.beats.back(), -1);
}

TEST(ArrangementPlayer, StartsInsideABlock) {
  Played played(Project({{0, 8, 60}, {2, 1, 61}}));
  played.player.Start(2, 100);
  EXPECT_EQ(played.player.Position(), 2);
  played.Run(480);
  EXPECT_EQ(played.Events(), "0:60+100 0:61+100");
  // Frames before the start within the block have no beat and read -1.
  EXPECT_EQ(played.beats[99], -1);
  EXPECT_EQ(played.beats[100], 2);
  played.Run(kBeat);
  EXPECT_EQ(played.Events(), "0:61-24100");
  EXPECT_NEAR(played.player.BeatClock(), 2 + (kBeat + 380) / 24000.0, 1e-9);
}

TEST(ArrangementPlayer, JumpsAtTheNextBoundary) {
  for (int size : kBlockSizes) {
    Played played(Project({{8, 1, 60}, {1, 4, 61}}));
    // Beat 4 is only 1.2 frames ahead and is passed by; the jump comes at beat 8. Of the 120000
    // frames, 23998.8 are left after it, which makes 2 + 0.99995.
    played.player.Start(3.99995);
    played.player.QueueJump(2, 4, {});
    played.Run(5 * kBeat, size);
    // 4.00005 beats are 96001.2 frames.
    EXPECT_EQ(played.Events(), "0:61+0 0:61-24001 0:61+96001") << size;
    EXPECT_EQ(played.jumps, 1);
    EXPECT_NEAR(played.player.Position(), 2.99995, 1e-9);
    EXPECT_NEAR(played.player.BeatClock(), 2.99995, 1e-9) << "begins anew at the jump";
  }
}

TEST(ArrangementPlayer, JumpsAtTheEndOfTheLoopAtTheLatest) {
  Played played(Project({}, 4, 6));
  played.player.Start(5);
  // The next multiple of 16 lies outside the loop, so the loop's end at 6 triggers the jump. Two
  // beats after landing on 10, the new loop wraps 12 to 8.
  played.player.QueueJump(10, 16, {8, 12});
  played.Run(kBeat + 1);
  EXPECT_NEAR(played.player.Position(), 10, 1e-4);
  played.Run(2 * kBeat);
  EXPECT_NEAR(played.player.Position(), 8, 1e-4) << "in the loop that came with it";
}

TEST(ArrangementPlayer, AnEditAtTheVeryBoundaryDoesNotPutOffAJump) {
  const ProjectSnapshot project = Project({{2, 1, 60}, {6, 8, 61}}, 0, 8);
  Played played(project);
  played.player.Start(4);
  played.player.QueueJump(2.5, 4, {});
  played.Run(4 * kBeat);
  played.Events();
  // The player now stands exactly on beat 8 with the jump still due. The new schedule arrives in
  // between and must not move it to a later boundary.
  played.Submit(project);
  played.Run(100);
  EXPECT_EQ(played.Events(), "0:61-96000 0:60+96000");
  EXPECT_EQ(played.jumps, 1);
}

TEST(ArrangementPlayer, AnEarlierEndWrapsThePositionAndLeavesAJumpToItsBar) {
  Played played(Project({}));
  played.player.Start(12.3);
  played.player.QueueJump(1, 4, {});
  ProjectSnapshot shorter = Project({});
  shorter.length = 8;
  played.Submit(shorter);
  played.Run(480);
  // 12.3 wraps to 4.3 in the shorter project, plus 0.02 for 480 frames. This wrap is not reported
  // as a jump. The queued one then falls on beat 8, 3.68 beats on, which leaves 0.32 after its
  // target 1.
  EXPECT_NEAR(played.player.Position(), 4.32, 1e-6);
  EXPECT_EQ(played.jumps, 0);
  played.Run(4 * kBeat);
  EXPECT_EQ(played.jumps, 1);
  EXPECT_NEAR(played.player.Position(), 1.32, 1e-6);
}

TEST(ArrangementPlayer, ALoopBehindIsEnteredAtTheNextBar) {
  Played played(Project({}));
  played.player.Start(10);
  played.player.SetLoop({2, 6}, 4);
  // Playback goes on to 12, the next multiple of 4, and only there enters the loop at 2.
  played.Run(2 * kBeat - 1);
  EXPECT_NEAR(played.player.Position(), 12, 1e-4);
  played.Run(1);
  EXPECT_NEAR(played.player.Position(), 2, 1e-9);
  played.Run(5 * kBeat);
  EXPECT_NEAR(played.player.Position(), 3, 1e-9);
}

TEST(ArrangementPlayer, PlaysOnceThenLoops) {
  Played played(Project({}, 0, 4));
  played.player.Start(1);
  played.player.PlayIntoLoop(7, {8, 10});
  played.Submit(Project({}, 0, 4));
  played.Run(int(5.5 * kBeat));
  EXPECT_NEAR(played.player.Position(), 6.5, 1e-9) << "the project's loop waits";
  played.Run(3 * kBeat);
  // Half a beat leads to 7, then 2.5 beats in the loop run from 8 to 10 and on to 8.5.
  EXPECT_NEAR(played.player.Position(), 8.5, 1e-9);

  played.player.Start(9);
  played.player.PlayIntoLoop(7, {8, 10});  // the end has been
  played.Run(2 * kBeat);
  EXPECT_NEAR(played.player.Position(), 9, 1e-9);
}

TEST(ArrangementPlayer, KeepsALoopThatTheProjectDoesNotHave) {
  const auto loopAfter = [](BeatRange transport, const ProjectSnapshot& next) {
    Played played(Project({}));
    played.player.SetLoop(transport, 4);
    played.Submit(next);
    return played.player.Schedule().loop;
  };
  ProjectSnapshot longer;
  longer.length = 32;
  EXPECT_EQ(loopAfter({4, 8}, Project({})), (BeatRange{4, 8}));
  EXPECT_EQ(loopAfter({4, 8}, Project({}, 0, 2)), (BeatRange{0, 2}));
  EXPECT_EQ(loopAfter({0, 16}, longer), (BeatRange{0, 16})) << "a loop of the whole length is one";
}

TEST(ArrangementPlayer, ChangesWhilePlayingReachOnlyWhatTheyConcern) {
  Played played(Project({{0, 8, 60}, {0, 8, 61}}));
  played.player.Start(1);
  played.Run(100);
  played.Events();
  played.Submit(Project({{0, 9, 60}, {0, 8, 62}}));
  played.Run(100);
  // The 60 only became longer and sounds on without an event, while 61 is gone and 62 is new.
  EXPECT_EQ(played.Events(), "0:61-100 0:62+100");

  played.player.SetAudibleMask(0);
  played.Run(100);
  EXPECT_EQ(played.Events(), "0:60-200 0:62-200");
  played.player.SetAudibleMask(1023);
  played.player.SetLaneTrack(3, 0);
  played.Run(100);
  EXPECT_EQ(played.Events(), "0:60+300 0:62+300 3:60+300 3:62+300");
  // A released lane ends its notes and takes them up again at the same frame, as its track still
  // plays them.
  played.player.ReleaseLane(3);
  played.Run(100);
  EXPECT_EQ(played.Events(), "3:60-400 3:62-400 3:60+400 3:62+400");
}

TEST(ArrangementPlayer, NeverHangs) {
  // An empty, a reversed, a quarter-frame and a one-frame loop, and one behind the end of the
  // project. None may trap Advance in endless wrapping.
  const BeatRange ranges[] = {{0, 0}, {5, 2}, {1, 1.00001}, {3, 3 + 1 / 23999.0}, {20, 30}};
  for (const BeatRange& range : ranges) {
    Played played(Project({{0, 1, 60}}));
    played.player.SetLoop(range, 4);
    played.player.Start(2.9);
    played.Run(20 * kBeat, 4096);
    const double position = played.player.Position();
    EXPECT_TRUE(position >= 0 && position < 16);
  }
  PlaybackSchedule empty;
  empty.length = 0;
  empty.loop = {};
  Played played(Project({}));
  played.player.Start(3);
  played.player.ExchangeSchedule(empty);
  played.Run(1000);
  EXPECT_EQ(played.player.Position(), 0);
}

TEST(ArrangementPlayer, KeepsToSensibleTempos) {
  Played played(Project({}));
  played.player.Start(0);
  played.Run(kBeat, 480, 500);
  EXPECT_NEAR(played.player.Position(), 3, 1e-9) << "360 BPM";
  // A rate of 0 or a tempo that is no number leaves the position alone and gives the frames no
  // beat.
  played.player.Advance(480, 0, 120);
  played.player.Advance(480, kRate, std::numeric_limits<double>::quiet_NaN());
  EXPECT_NEAR(played.player.Position(), 3, 1e-9);
  EXPECT_EQ(played.player.Beats()[0], -1);
}

}  // namespace
}  // namespace zarvine
