#include "engine/OscillatorOrder.h"

#include <gtest/gtest.h>

#include <vector>

namespace zarvine {
namespace {

using Stages = std::vector<std::vector<int>>;

Stages Order(const OscOrderInput (&inputs)[kOscillators]) {
  const OscOrder order = ComputeOscillatorOrder(inputs);
  Stages stages;
  for (int s = 0; s < order.stageCount; ++s) {
    const OscOrder::Stage& stage = order.stages[s];
    stages.emplace_back(stage.oscillators, stage.oscillators + stage.count);
  }
  return stages;
}

TEST(OscillatorOrder, FollowsModulatorsLinksAndMacros) {
  OscOrderInput none[kOscillators];
  EXPECT_EQ(Order(none), Stages{});

  OscOrderInput plain[kOscillators];
  plain[0].on = plain[1].on = true;
  plain[0].sendTo = 2;  // without a kind of modulation this is no dependency
  EXPECT_EQ(Order(plain), (Stages{{0, 1}}));

  OscOrderInput modulated[kOscillators];
  modulated[0].on = modulated[2].on = true;
  modulated[2].sendTo = 1;
  modulated[2].dfm = true;
  EXPECT_EQ(Order(modulated), (Stages{{2}, {0}}));

  OscOrderInput linked[kOscillators];
  linked[1].on = linked[4].on = linked[6].on = true;
  linked[1].linkSources = 1 << 4 | 1 << 7;  // 7 is off
  linked[4].macroSources = 1 << 6;
  EXPECT_EQ(Order(linked), (Stages{{6}, {4}, {1}}));
}

TEST(OscillatorOrder, BreaksCyclesAndNeverClosesOneOverAMacro) {
  OscOrderInput cycle[kOscillators];
  cycle[0].on = cycle[1].on = true;
  cycle[0].sendTo = 2;
  cycle[0].am = true;
  cycle[1].sendTo = 1;
  cycle[1].dfm = true;
  EXPECT_EQ(Order(cycle), (Stages{{0}, {1}}));

  OscOrderInput macro[kOscillators];
  macro[0].on = macro[1].on = true;
  macro[1].sendTo = 1;
  macro[1].dfm = true;
  macro[1].macroSources = 1;
  EXPECT_EQ(Order(macro), (Stages{{1}, {0}}));
}

TEST(OscillatorOrder, AChainOfEightTakesEightStages) {
  OscOrderInput chain[kOscillators];
  Stages expected;
  for (int i = 7; i >= 0; --i) {
    chain[i].on = chain[i].afm = true;
    chain[i].sendTo = i > 0 ? 1 << (i - 1) : 0;
    expected.push_back({i});
  }
  EXPECT_EQ(Order(chain), expected);
}

}  // namespace
}  // namespace zarvine
