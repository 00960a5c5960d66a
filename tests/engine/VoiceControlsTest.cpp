#include "engine/VoiceControls.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <vector>

namespace zarvine {
namespace {

TEST(VoiceControls, MoveInAStraightLineAndThenStay) {
  VoiceControls controls;
  ControlLanes lanes;
  controls.SetCapacity(512, lanes);
  VoiceControls::Values values;
  values.cutoff = 1000;
  controls.JumpTo(values);
  controls.Render(values, 44100, 0, 512);
  EXPECT_EQ(std::count(lanes.cutoff, lanes.cutoff + 512, 1000), 512);

  values.cutoff = 1000.0005;  // too little to notice
  controls.Render(values, 44100, 0, 512);
  EXPECT_EQ(lanes.cutoff[511], 1000);

  values.cutoff = 1441;
  controls.Render(values, 44100, 0, 400);
  EXPECT_NEAR(lanes.cutoff[99], 1100, 1e-9);
  controls.Render(values, 44100, 0, 512);
  EXPECT_NEAR(lanes.cutoff[39], 1440, 1e-9);
  EXPECT_EQ(std::count(lanes.cutoff + 40, lanes.cutoff + 512, 1441), 472);
  controls.Render(values, 44100, 0, 512);
  EXPECT_EQ(std::count(lanes.cutoff, lanes.cutoff + 512, 1441), 512);
}

TEST(VoiceControls, AddWhatLfosDoToAMacro) {
  VoiceControls controls;
  ControlLanes lanes;
  controls.SetCapacity(64, lanes);
  VoiceControls::Values values;
  values.macro[2] = 0.25;
  controls.JumpTo(values);
  const std::vector<double> lfo(64, 0.5);
  values.macroMotion[2] = lfo.data();
  controls.Render(values, 48000, 0, 64);
  controls.Render(values, 48000, 0, 64);
  EXPECT_EQ(lanes.macro[2][63], 0.75);
  values.macroMotion[2] = nullptr;
  controls.Render(values, 48000, 0, 64);
  EXPECT_EQ(lanes.macro[2][63], 0.25);
}

}  // namespace
}  // namespace zarvine
