/*
 * Exercises the step lanes without a window or a synth: each test starts with all lengths and
 * velocities at 1, changes steps directly or through a drag, and reads the arrays back. Joined
 * steps form a group whose lengths are set and dragged as one sum. Joining also carries note and
 * velocity on to the next step.
 */
#include "ui/kit/ArpLanes.h"

#include <gtest/gtest.h>

namespace zarvine {
namespace {

struct ArpLanesTest : testing::Test {
  ArpLanes lanes;

  ArpLanesTest() {
    lanes.SetAll(ArpLanes::kLength, 1);
    lanes.SetAll(ArpLanes::kVelocity, 1);
  }
  double Length(int step) const { return lanes.values[ArpLanes::kLength][size_t(step)]; }
  double Note(int step) const { return lanes.values[ArpLanes::kNote][size_t(step)]; }
};

TEST_F(ArpLanesTest, AGroupHasOneLength) {
  // A mark at a step joins it to the next one, so marks at 4 and 5 make the group 4 to 6.
  lanes.joined[4] = lanes.joined[5] = true;
  const ArpLanes::Group group = lanes.GroupOf(5);
  EXPECT_EQ(group.first, 4);
  EXPECT_EQ(group.last, 6);
  lanes.SetTotalLength(group, 2.5);
  EXPECT_EQ(lanes.GetTotalLength(group), 2.5);

  const ArpDrag drag{ArpLanes::kLength, 5, 2.5};
  ArpLanes dragged = lanes;
  // Dragging by 200 is worth one step of length: -100 turns the total of 2.5 into 2, which fills
  // the steps from the left as 1, 1, 0. Further down, -492 would leave 0.04, which becomes 0.
  drag.Apply(dragged, -100, false, false);
  EXPECT_EQ(dragged.values[ArpLanes::kLength][4], 1);
  EXPECT_NEAR(dragged.values[ArpLanes::kLength][5], 1, 1e-9);
  EXPECT_NEAR(dragged.values[ArpLanes::kLength][6], 0, 1e-9);
  drag.Apply(lanes, -492, false, false);  // almost nothing is nothing
  EXPECT_EQ(lanes.GetTotalLength(group), 0);
  EXPECT_EQ(Length(3), 1);
  EXPECT_EQ(Length(7), 1);
}

TEST_F(ArpLanesTest, AJoinedStepGoesOnWithTheNoteBefore) {
  lanes.values[ArpLanes::kLength][14] = 0.4;
  lanes.values[ArpLanes::kLength][15] = 0.8;
  lanes.values[ArpLanes::kNote][14] = 7;
  lanes.values[ArpLanes::kVelocity][14] = 0.5;
  lanes.ToggleJoint(14);
  // The joined step grows from 0.4 to full length so that no gap is left before step 15, which
  // keeps its own 0.8.
  EXPECT_EQ(Length(14), 1);
  EXPECT_EQ(Length(15), 0.8);
  EXPECT_EQ(Note(15), 7);
  EXPECT_EQ(lanes.values[ArpLanes::kVelocity][15], 0.5);
  lanes.ToggleJoint(14);
  EXPECT_EQ(lanes.GroupOf(15).first, 15);
  EXPECT_EQ(Note(15), 7);
}

TEST_F(ArpLanesTest, NotesAreWholeAndWithinTwoOctaves) {
  // The drag counts from the value that it was made with, here 0, and not from what the last row
  // left in the lane. 60 gives 12 notes, or a quarter of that when fine; 1000 would give 200 and
  // stops at 24.
  const ArpDrag drag{ArpLanes::kNote, 0, 0};
  const struct {
    double way;
    bool fine;
    double note;
  } cases[] = {{60, false, 12}, {60, true, 3}, {1000, false, 24}, {-1000, false, -24}};
  for (const auto& row : cases) {
    drag.Apply(lanes, row.way, row.fine, false);
    EXPECT_EQ(Note(0), row.note) << row.way;
    EXPECT_EQ(Note(1), 0);
  }
  drag.Apply(lanes, 10, false, true);
  EXPECT_EQ(Note(15), 2);
}

}  // namespace
}  // namespace zarvine
