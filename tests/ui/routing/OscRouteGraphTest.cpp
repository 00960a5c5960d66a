/*
 * Checks how routes between oscillators are read as a graph and how they are edited in the
 * instrument. The first tests build a graph from pairs and ask for roots and paths; the others
 * add, set and remove routes and read the parameters back.
 */
#include "ui/routing/OscRouteGraph.h"

#include <gtest/gtest.h>

#include "dsp/BlendModes.h"
#include "persistence/History.h"
#include "plugin/PlayedInstrument.h"

namespace zarvine {
namespace {

// In pairs of source and target.
OscRouteGraph Graph(std::initializer_list<std::pair<int, int>> routes) {
  OscRouteGraph::Routes masks{};
  for (const auto& [source, target] : routes) masks[size_t(source)] |= uint8_t(1 << target);
  return OscRouteGraph(masks);
}

TEST(OscRouteGraph, CarriersComeFirstAndLoopsHaveARoot) {
  EXPECT_EQ(Graph({}).Roots(), (std::vector{0, 1, 2, 3, 4, 5, 6, 7}));
  // 2 and 0 lead to 1, which leads to 3. Those three are no roots, and 3 to 7 are left.
  EXPECT_EQ(Graph({{1, 3}, {2, 1}, {0, 1}}).Roots(), (std::vector{3, 4, 5, 6, 7}));
  // 0 feeds the loop of 1 and 2; 5 modulates 6.
  EXPECT_EQ(Graph({{0, 1}, {1, 2}, {2, 1}, {5, 6}}).Roots().front(), 6);
  // 3, 4, 6 and 7 send to nothing, and the loop of 1 and 2 gives one root more. 6, which has a
  // modulator, stands before the lower 3.
  EXPECT_EQ(Graph({{0, 1}, {1, 2}, {2, 1}, {5, 6}}).Roots().size(), 5u);
}

TEST(OscRouteGraph, KnowsWhatLeadsWhere) {
  const OscRouteGraph graph = Graph({{2, 1}, {1, 0}, {2, 0}, {5, 6}, {6, 5}});
  EXPECT_TRUE(graph.IsReachable(2, 0));
  EXPECT_FALSE(graph.IsReachable(0, 2));
  EXPECT_TRUE(graph.IsReachable(3, 3));
  // 2 reaches 0 directly and also through 1. From 1 there is one way.
  EXPECT_FALSE(graph.IsSolePath(2, 0));
  EXPECT_TRUE(graph.IsSolePath(1, 0));
  EXPECT_TRUE(graph.IsSolePath(5, 6));
}

class OscRoutesTest : public PlayedInstrument {
 protected:
  double Value(int oscillator, int slot) {
    return synth.ParamValue(ParamIndex::Block(oscillator, slot));
  }
};

TEST_F(OscRoutesTest, ANewRouteIsHeard) {
  Set(1, kSlotOscOn, 0);
  EXPECT_TRUE(AddOscRoute(synth, 1, 0));
  EXPECT_EQ(Value(1, kSlotSendTo), 1);
  EXPECT_EQ(Value(1, kSlotDfm), 1);
  EXPECT_EQ(Value(1, kSlotOscOn), 1);
  EXPECT_TRUE(synth.history.Undo());
  // Route, modulation and switch are undone together, in one step.
  EXPECT_EQ(Value(1, kSlotSendTo) + Value(1, kSlotDfm) + Value(1, kSlotOscOn), 0);
  EXPECT_FALSE(synth.history.CanUndo());
}

TEST_F(OscRoutesTest, RoutesAreAddedMovedAndRemovedButNeverLoop) {
  Set(1, kSlotBlend, kBlendAdd);
  EXPECT_TRUE(AddOscRoute(synth, 1, 0));
  EXPECT_TRUE(AddOscRoute(synth, 1, 2));
  EXPECT_EQ(Value(1, kSlotSendTo), 5);
  EXPECT_EQ(Value(1, kSlotDfm), 0);  // it blends
  EXPECT_TRUE(AddOscRoute(synth, 2, 3));
  // 3 to 1 would close 1, 2, 3, and 0 to 1 would close 1, 0. The others are an oscillator that
  // feeds itself and indices outside 0 to 7.
  for (const auto& [source, target] : {std::pair(3, 1), {0, 1}, {2, 2}, {0, 8}, {-1, 0}}) {
    EXPECT_FALSE(AddOscRoute(synth, source, target));
    EXPECT_FALSE(SetOscRoute(synth, source, target));
  }
  // Setting replaces the targets 0 and 2 by 3 alone, 1 << 3 = 8, where adding would keep them.
  EXPECT_TRUE(SetOscRoute(synth, 1, 3));
  EXPECT_EQ(Value(1, kSlotSendTo), 8);
  EXPECT_TRUE(AddOscRoute(synth, 1, 0));
  RemoveOscRoute(synth, 1, 3);
  EXPECT_EQ(Value(1, kSlotSendTo), 1);
  RemoveOscRoute(synth, 1);
  EXPECT_EQ(Value(1, kSlotSendTo), 0);
}

}  // namespace
}  // namespace zarvine
