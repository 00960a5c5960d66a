/*
 * Checks that a plan flattens stages into one list of distinct nodes, and that node numbers
 * convert to pedal type and chain and back.
 */
#include "engine/fx/FxStagePlan.h"

#include <gtest/gtest.h>

#include <vector>

namespace zarvine {
namespace {

TEST(FxStagePlan, KeepsEveryNodeOnce) {
  FxStagePlan plan;
  // Stages that are empty or hold only invalid numbers vanish without making Assign return false;
  // repeated nodes do.
  EXPECT_TRUE(plan.Assign({{0}, {1, 8}, {}, {99, -1}, {87}}));
  EXPECT_EQ(plan.stageCount, 3);
  EXPECT_EQ(std::vector<int>(plan.Nodes().begin(), plan.Nodes().end()),
            (std::vector<int>{0, 1, 8, 87}));
  EXPECT_EQ(plan.stageEnd[1], 3);

  EXPECT_FALSE(plan.Assign({{5}, {5, 6}, {5}}));
  EXPECT_EQ(plan.stageCount, 2);
  EXPECT_EQ(std::vector<int>(plan.Nodes().begin(), plan.Nodes().end()), (std::vector<int>{5, 6}));

  // As a damaged file may have it.
  EXPECT_FALSE(plan.Assign(FxChainStages(1000, std::vector<FxNodeId>(100, 3))));
  EXPECT_EQ(plan.Nodes().size(), 1u);
}

TEST(FxNodes, TypesAndChainsNumberThem) {
  EXPECT_EQ(GetFxNodeId(kPedalDelay, 0), 8);
  EXPECT_EQ(GetFxNodeId(kPedalDelay, 1), 26);
  EXPECT_EQ(GetFxNodeId(kPedalReverb, 7), 87);
  EXPECT_EQ(GetFxNodeId(kPedalVolume, 3), 13);
  EXPECT_EQ(GetFxNodeId(11, 0), -1);
  EXPECT_EQ(GetFxNodeId(0, 8), -1);
  for (FxNodeId node = 0; node < kFxNodes; ++node) {
    // Nodes 10 to 17 are one type in chains 0 to 7; from 18 on each chain has ten in a row, so 26
    // gives (26 - 8) / 10 = 1.
    const int chain = node < 10 ? 0 : node < 18 ? node - 10 : (node - 8) / 10;
    EXPECT_EQ(GetFxNodeId(GetFxNodePedalType(node), chain), node);
  }
  EXPECT_EQ(GetFxNodePedalType(88), -1);
  EXPECT_EQ(GetFxNodePedalType(-1), -1);
}

}  // namespace
}  // namespace zarvine
