/*
 * Checks the functions that rearrange a chain's stages, given as lists of pedal nodes. They return
 * the new arrangement, in which a stage that loses its last pedal is gone. Targets are counted in
 * the arrangement as it was before the pedal or stage was taken out.
 */
#include "engine/fx/FxStageEdits.h"

#include <gtest/gtest.h>

namespace zarvine {
namespace {

using Stages = FxChainStages;

TEST(FxStageEdits, APedalLeavesNoEmptyStage) {
  const Stages stages = {{0}, {1, 7}, {8}};
  EXPECT_EQ(RemovePedal(stages, 1), (Stages{{0}, {7}, {8}}));
  EXPECT_EQ(RemovePedal(stages, 0), (Stages{{1, 7}, {8}}));
  EXPECT_EQ(RemovePedal(stages, 5), stages);
}

TEST(FxStageEdits, APedalComesToStandAloneInAGap) {
  const Stages stages = {{0}, {1}, {7, 9}};
  EXPECT_EQ(PutInGap(stages, 7, 0), (Stages{{7}, {0}, {1}, {9}}));
  // Gap 2 lies between {1} and {7, 9}. Once {0} is gone that is gap 1, so the target has to move
  // along.
  EXPECT_EQ(PutInGap(stages, 0, 2), (Stages{{1}, {0}, {7, 9}}));
  EXPECT_EQ(PutInGap(stages, 0, 9), (Stages{{1}, {7, 9}, {0}}));
  // Node 5 isn't in the chain yet and is added; 88 below is no node at all and changes nothing.
  EXPECT_EQ(PutInGap(stages, 5, 1), (Stages{{0}, {5}, {1}, {7, 9}}));
  // Beside where it stands already.
  EXPECT_EQ(PutInGap(stages, 1, 1), stages);
  EXPECT_EQ(PutInGap(stages, 1, 2), stages);
  EXPECT_EQ(PutInGap(stages, 88, 1), stages);
}

TEST(FxStageEdits, APedalJoinsAStage) {
  const Stages stages = {{0}, {1}, {7}};
  EXPECT_EQ(PutInStage(stages, 0, 2), (Stages{{1}, {7, 0}}));
  EXPECT_EQ(PutInStage(stages, 0, 2, 0), (Stages{{1}, {0, 7}}));
  // A stage past the end becomes a new one there.
  EXPECT_EQ(PutInStage(stages, 0, 5), (Stages{{1}, {7}, {0}}));
  EXPECT_EQ(PutInStage(stages, 5, 1, 1), (Stages{{0}, {1, 5}, {7}}));
  for (int position = -1; position < 3; ++position) {
    EXPECT_EQ(PutInStage(stages, 1, 1, position), stages);
  }
}

TEST(FxStageEdits, APedalMovesWithinItsStage) {
  const Stages group = {{1, 7, 9}};
  EXPECT_EQ(PutInStage(group, 1, 0, 2), (Stages{{7, 1, 9}}));
  EXPECT_EQ(PutInStage(group, 1, 0, 3), (Stages{{7, 9, 1}}));
  EXPECT_EQ(PutInStage(group, 9, 0, 0), (Stages{{9, 1, 7}}));
  EXPECT_EQ(PutInStage(group, 7, 0, 1), group);
  EXPECT_EQ(PutInStage(group, 7, 0, 2), group);
  // Without a position a pedal is put last in another stage, but stays where it is in its own.
  EXPECT_EQ(PutInStage(group, 7, 0), group);
}

TEST(FxStageEdits, AStageMovesAndMerges) {
  const Stages stages = {{0}, {1}, {7}};
  EXPECT_EQ(MoveStage(stages, 0, 0), stages);
  EXPECT_EQ(MoveStage(stages, 0, 1), stages);
  EXPECT_EQ(MoveStage(stages, 0, 3), (Stages{{1}, {7}, {0}}));
  EXPECT_EQ(MoveStage(stages, 2, 0), (Stages{{7}, {0}, {1}}));
  EXPECT_EQ(MergeStage(stages, 0, 2), (Stages{{1}, {7, 0}}));
  EXPECT_EQ(MergeStage(stages, 2, 0), (Stages{{0, 7}, {1}}));
  EXPECT_EQ(MergeStage(stages, 1, 1), stages);
  // Stage 3 doesn't exist, so there is nothing to merge with; for MoveStage the same number is the
  // gap at the end.
  EXPECT_EQ(MergeStage(stages, 1, 3), stages);
}

}  // namespace
}  // namespace zarvine
