/*
 * Checks how an automation lane is read, copied, pasted into and thinned out. ValueAt is the
 * measure for the rest: a copied window, a lane after a paste and a simplified lane are compared
 * with the values of the lane they came from. Where the exact points matter, these are compared
 * too.
 */
#include "plugin/arrangement/AutomationLane.h"

#include <gtest/gtest.h>

#include <cmath>

namespace zarvine {
namespace {

AutomationLane Lane(std::vector<AutomationPoint> points) {
  AutomationLane lane;
  // Target and name differ from what an empty lane would likely hold, so that a copy can be seen
  // to take them along.
  lane.target = 40;
  lane.name = "Cutoff";
  lane.points = std::move(points);
  return lane;
}

TEST(AutomationLane, FollowsTheShapeOfEachStretch) {
  const struct {
    CurveType type;
    float curve, beat, value;
  } cases[] = {
      {CurveType::Linear, 0.5f, 2, 0.5f},  {CurveType::Power, 0.5f, 2, 0.25f},
      {CurveType::Power, -0.5f, 2, 0.75f}, {CurveType::Power, 0.005f, 2, 0.5f},
      {CurveType::Bezier, 0, 1, 0.15625f}, {CurveType::Bezier, 1, 2, 0.125f},
      {CurveType::Bezier, -1, 2, 0.875f},  {CurveType::Instant, 0, 3.99f, 0},
      {CurveType::Instant, 0, 4, 1},       {CurveType::Linear, 0, -3, 0},
      {CurveType::Linear, 0, 9, 1},
  };
  // Each lane runs from 0 at beat 0 to 1 at beat 4. Halfway, Power with 0.5 gives 0.5 squared,
  // -0.5 its mirror image 0.75, and 0.005 counts as straight. Bezier with 0 gives 3 * 0.25² - 2 *
  // 0.25³ = 0.15625 after a quarter.
  for (const auto& c : cases) {
    const AutomationLane lane = Lane({{0, 0, c.curve, c.type}, {4, 1}});
    EXPECT_NEAR(lane.ValueAt(c.beat), c.value, 1e-6) << int(c.type) << " " << c.curve;
  }
  EXPECT_EQ(Lane({}).ValueAt(3), 0.5f);
  EXPECT_EQ(Lane({{4, 0.2f}}).ValueAt(3), 0.2f);
}

TEST(AutomationLane, Repeats) {
  const AutomationLane lane = Lane({{0, 0}, {16, 1}});
  EXPECT_FLOAT_EQ(lane.ValueAt(17, 16), 1 / 16.0f);
  // Beats before 0 wrap from the end, so -1 reads beat 15. A repeat length of 0 turns wrapping off
  // and the last value holds.
  EXPECT_FLOAT_EQ(lane.ValueAt(-1, 16), 15 / 16.0f);
  EXPECT_FLOAT_EQ(lane.ValueAt(17, 0), 1);
}

TEST(AutomationLane, CopiesAWindow) {
  const AutomationLane line = Lane({{0, 0}, {8, 1}});
  const AutomationLane copy = line.CopyRange(2, 4);
  // A cut line needs no more than its two ends, with the beats counted from the start of the
  // window.
  EXPECT_EQ(copy.points, (std::vector<AutomationPoint>{{0, 0.25f}, {4, 0.75f}}));
  EXPECT_EQ(copy.target, 40);
  EXPECT_EQ(copy.name, "Cutoff");
  EXPECT_TRUE(line.CopyRange(2, 0).points.empty());

  // A cut curve becomes straight pieces that follow it.
  const AutomationLane curve = Lane({{0, 0, 0.5f, CurveType::Power}, {8, 1}});
  const AutomationLane pieces = curve.CopyRange(2, 4);
  EXPECT_EQ(pieces.points.size(), 65u);
  for (float beat = 0; beat <= 4; beat += 0.01f) {
    EXPECT_NEAR(pieces.ValueAt(beat), curve.ValueAt(beat + 2), 1e-4);
  }
}

// Whole curves, cut ones, holds and steps: inside the window the copy says what the lane says.
TEST(AutomationLane, CopiesFollowEveryShape) {
  const AutomationLane lane = Lane({{0, 0.1f, 0.8f, CurveType::Power},
                                    {3, 0.9f, -0.5f, CurveType::Bezier},
                                    {4, 0.2f, 0, CurveType::Instant},
                                    {5, 0.7f, 0, CurveType::Linear},
                                    {6, 0.3f},
                                    {6, 0.6f},
                                    {9, 1, 0, CurveType::Instant},
                                    {12, 0}});
  for (const auto& [start, length] : {std::pair{1.0f, 10.0f}, {3.5f, 1.0f}, {4.5f, 5.5f}}) {
    const AutomationLane copy = lane.CopyRange(start, length);
    // Samples lie 0.005 beats beside the points, because at a step two values share one beat and
    // rounding would decide between them.
    for (float beat = 0.005f; beat < length; beat += 0.01f) {
      ASSERT_NEAR(copy.ValueAt(beat), lane.ValueAt(beat + start), 1e-3) << start << "+" << beat;
    }
  }
}

TEST(AutomationLane, CopiesStepsAndWhatBeginsInside) {
  // A curve that begins inside and goes on behind the window, after a step; a step at the end.
  const AutomationLane lane =
      Lane({{0, 0}, {2, 0.2f}, {2, 0.9f, 0.8f, CurveType::Power}, {6, 0.1f}, {6, 0.5f}});
  for (const auto& [start, length] : {std::pair{1.0f, 3.0f}, {0.0f, 6.0f}, {0.0f, 9.0f}}) {
    const AutomationLane copy = lane.CopyRange(start, length);
    for (float beat = 0.005f; beat < length; beat += 0.01f) {
      ASSERT_NEAR(copy.ValueAt(beat), lane.ValueAt(beat + start), 1e-3) << start << "+" << beat;
    }
  }
  // A window that ends on the last step cuts nothing, so the points come back unchanged, both of
  // those at beat 6 included.
  EXPECT_EQ(lane.CopyRange(0, 6).points, lane.points);
}

TEST(AutomationLane, PastesBetweenWhatStays) {
  AutomationLane lane = Lane({{0, 0}, {16, 1}});
  // The old line must keep its slope outside beats 4 to 6. Without points holding it at both
  // edges, it would climb to 0.9 before the paste and run on from 0.8 behind it.
  lane.PasteRange(Lane({{0, 0.9f}, {2, 0.8f}}), 4, 2, 16);
  EXPECT_NEAR(lane.ValueAt(3.99f), 0.25f, 1e-2);
  EXPECT_FLOAT_EQ(lane.ValueAt(4), 0.9f);
  EXPECT_NEAR(lane.ValueAt(5), 0.85f, 1e-6);
  EXPECT_NEAR(lane.ValueAt(6.01f), 6 / 16.0f, 1e-2);
  EXPECT_NEAR(lane.ValueAt(12), 0.75f, 1e-6);
}

TEST(AutomationLane, DropsPointsThatItDoesNotNeed) {
  const struct {
    std::vector<AutomationPoint> before, after;
  } cases[] = {
      {{{0, 0}, {1, 0.5f}, {2, 1}}, {{0, 0}, {2, 1}}},
      {{{0, 0.3f}, {1, 0.3005f}, {2, 0.3f}}, {{0, 0.3f}}},
      {{{0, 0}, {1, 0.51f}, {2, 1}}, {{0, 0}, {1, 0.51f}, {2, 1}}},
      {{{1, 0.2f}, {1.000004f, 0.9f}, {3, 0}}, {{1.000004f, 0.9f}, {3, 0}}},
      {{{0, 0}, {1, 0.5f, 0, CurveType::Bezier}, {2, 1}, {3, 1.5f}},
       {{0, 0}, {1, 0.5f, 0, CurveType::Bezier}, {2, 1}, {3, 1.5f}}},
  };
  // In order: a point on the line goes; a wobble within the tolerance leaves one point; one that
  // is 0.01 off stays; of two points at nearly one beat the later wins; and the ends of a curve
  // stay, since moving them would stretch it.
  for (const auto& c : cases) {
    AutomationLane lane = Lane(c.before);
    lane.Simplify(0.002f);
    EXPECT_EQ(lane.points, c.after);
  }

  // What is recorded of a turned knob: far fewer points, the same way.
  AutomationLane recorded;
  for (int i = 0; i <= 2000; ++i) {
    const float beat = float(i) / 100;
    recorded.points.push_back({beat, 0.5f + 0.4f * std::sin(beat)});
  }
  AutomationLane thinned = recorded;
  thinned.Simplify(0.002f);
  EXPECT_LT(thinned.points.size(), 150u);
  for (const AutomationPoint& point : recorded.points) {
    // The tolerance of 0.002, with a little room for float rounding.
    EXPECT_NEAR(thinned.ValueAt(point.beat), point.value, 0.0021);
  }
}

}  // namespace
}  // namespace zarvine
