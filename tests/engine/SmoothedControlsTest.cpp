#include "engine/SmoothedControls.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <vector>

namespace zarvine {
namespace {

TEST(SmoothedControls, MoveInAStraightLineAndThenStay) {
  SmoothedControls controls;
  ControlLanes lanes;
  controls.SetCapacity(512, lanes);
  SmoothedControls::Values values;
  const double* const none[kMacros] = {};
  values.cutoff = 1000;
  controls.JumpTo(values);
  controls.Render(values, 44100, 512, none);
  EXPECT_EQ(std::count(lanes.cutoff, lanes.cutoff + 512, 1000), 512);

  values.cutoff = 1000.0005;  // too little to notice
  controls.Render(values, 44100, 512, none);
  EXPECT_EQ(lanes.cutoff[511], 1000);

  values.cutoff = 1441;
  controls.Render(values, 44100, 400, none);
  EXPECT_NEAR(lanes.cutoff[99], 1100, 1e-9);
  controls.Render(values, 44100, 512, none);
  EXPECT_NEAR(lanes.cutoff[39], 1440, 1e-9);
  EXPECT_EQ(std::count(lanes.cutoff + 40, lanes.cutoff + 512, 1441), 472);
  controls.Render(values, 44100, 512, none);
  EXPECT_EQ(std::count(lanes.cutoff, lanes.cutoff + 512, 1441), 512);
}

TEST(SmoothedControls, AddWhatLfosDoToAMacro) {
  SmoothedControls controls;
  ControlLanes lanes;
  controls.SetCapacity(64, lanes);
  SmoothedControls::Values values;
  values.macro[2] = 0.25;
  controls.JumpTo(values);
  const std::vector<double> lfo(64, 0.5);
  const double* added[kMacros] = {nullptr, nullptr, lfo.data()};
  controls.Render(values, 48000, 64, added);
  controls.Render(values, 48000, 64, added);
  EXPECT_EQ(lanes.macro[2][63], 0.75);
  added[2] = nullptr;
  controls.Render(values, 48000, 64, added);
  EXPECT_EQ(lanes.macro[2][63], 0.25);
}

}  // namespace
}  // namespace zarvine
