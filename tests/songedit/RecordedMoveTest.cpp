#include "songedit/RecordedMove.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <limits>
#include <random>

namespace zarvine {
namespace {

constexpr float kNever = std::numeric_limits<float>::infinity();

AutomationLane Lane(std::vector<AutomationPoint> points) { return {0, "", std::move(points)}; }
float ValueAt(const RecordedMove& move, float beat) { return Lane(move.Points()).ValueAt(beat); }

TEST(RecordedMove, LeavesAllOfTheLaneThatItDidNotPass) {
  std::mt19937 random(1);
  const auto any = [&](float from, float to) {
    return std::uniform_real_distribution<float>(from, to)(random);
  };
  for (int round = 0; round < 200; ++round) {
    AutomationLane older = Lane({});
    for (float beat = any(0, 3); beat < 16; beat += any(0.1f, 3)) {
      older.points.push_back({beat, any(0, 1), any(-1, 1), CurveType(random() % 4)});
    }
    const float end = round % 2 ? kNever : any(8, 16);
    const float first = any(0, 7.5f), last = first + any(0, 0.5f);
    RecordedMove move(older, end, 0.1f);
    for (float beat = first; beat < last; beat += 0.01f) move.Add(beat, any(0, 1));
    move.StandUntil(last);
    move.Finish();
    const auto goesOn = std::find_if(older.points.begin(), older.points.end(),
                                     [&](const AutomationPoint& p) { return p.beat > last; });
    const float next = std::min(end, goesOn == older.points.end() ? kNever : goesOn->beat);
    for (float beat = 0; beat < 18; beat += 0.03f) {
      if (beat >= first - 0.001f && beat < next + 0.001f) continue;
      ASSERT_NEAR(ValueAt(move, beat), older.ValueAt(beat), 0.001f) << round << ", beat " << beat;
    }
  }
}

TEST(RecordedMove, StandsWhereTheHandOrTheLaneDid) {
  RecordedMove move(Lane({{0, 0.2f}, {8, 0.2f}, {9, 1}}), kNever, 0.1f);
  move.Add(2, 1);
  move.Add(4, 0.5f);
  for (const auto& [beat, value] :
       {std::pair{1.99f, 0.2f}, {3.99f, 1.0f}, {7.99f, 0.5f}, {8.5f, 0.6f}}) {
    EXPECT_FLOAT_EQ(ValueAt(move, beat), value) << beat;
  }
}

TEST(RecordedMove, HasNoPointWhereAHandOnlyTookHold) {
  RecordedMove move(Lane({{0, 0.2f}}), kNever, 0);
  move.Add(2, 0.2f);
  EXPECT_EQ(move.Points().size(), 1u);
  move.Add(4, 0.5f);
  EXPECT_EQ(move.Points().size(), 2u);
}

TEST(RecordedMove, JoinsACurveWithOnePoint) {
  RecordedMove move(Lane({{0, 0}, {8, 1}}), kNever, 0.1f);
  move.Add(4, 0.5f);
  move.Add(4.05f, 0.8f);
  EXPECT_EQ(move.Points().size(), 4u);
  EXPECT_NEAR(ValueAt(move, 3), 0.375f, 0.001f);
}

TEST(RecordedMove, ASwitchIsNeverHalfOn) {
  RecordedMove move(Lane({{0, 0}, {8, 1}}), 12, 0);
  move.Add(4, 1);
  move.Add(4.01f, 0);
  EXPECT_EQ(ValueAt(move, 4.009f), 1);
  EXPECT_EQ(ValueAt(move, 7.9f), 0);
  EXPECT_EQ(ValueAt(move, 8), 1);
}

// As long as it takes: a wheel can tell its place a thousand times a second.
TEST(RecordedMove, KeepsTheCurveOfALongMoveWithFewPoints) {
  RecordedMove move(Lane({{0, 0}}), kNever, 0.1f);
  const auto wave = [](float beat) { return 0.5f + 0.4f * std::sin(beat); };
  for (int i = 0; i < 20'000; ++i) move.Add(1 + 0.002f * float(i), wave(1 + 0.002f * float(i)));
  move.Finish();
  EXPECT_LT(move.Points().size(), 500u);
  for (float beat = 1; beat < 40; beat += 0.01f)
    ASSERT_NEAR(ValueAt(move, beat), wave(beat), 0.003f);
}

// A wheel has 128 places, and a mouse those of its pixels.
TEST(RecordedMove, StepsOfAnEvenMoveAreALineThatAPersonCanTakeHoldOf) {
  RecordedMove move(Lane({{0, 0}}), kNever, 0.1f);
  const auto moved = [](float beat) { return std::min(beat / 10, 0.8f); };
  for (float beat = 1; beat < 12; beat += 0.03f) {
    move.Add(beat, std::round(moved(beat) * 127) / 127);
  }
  move.Finish();
  EXPECT_LT(move.Points().size(), 5u);
  for (float beat = 1; beat < 12; beat += 0.01f)
    ASSERT_NEAR(ValueAt(move, beat), moved(beat), 0.012f);
}

}  // namespace
}  // namespace zarvine
