#include <gtest/gtest.h>

#include "framework/graphics/Types.h"
#include "persistence/PanelState.h"
#include "plugin/Settings.h"
#include "plugin/Zarvine.h"
#include "support/TestHost.h"

namespace zarvine {
namespace {

class PanelMetrics : public testing::Test {
 protected:
  TestHost host;
  Zarvine& synth = host.Make<Zarvine>();
};

TEST_F(PanelMetrics, PanelsTakeTheirHeights) {
  EXPECT_EQ(synth.GetTopPanelHeight(), 130);
  synth.settings.hideTopPanel = 1;
  EXPECT_EQ(synth.GetTopInset(), 58);
  synth.settings.hideTopPanel = 2;
  EXPECT_EQ(synth.GetTopInset(), 28);

  synth.panels.lastLayoutWidth = 680;
  EXPECT_EQ(synth.GetBottomPanelHeight(), 130);
  synth.panels.lastLayoutWidth = 679;
  EXPECT_EQ(synth.GetBottomPanelHeight(), 156);
  synth.settings.hideBottomPanel = true;
  EXPECT_EQ(synth.GetBottomInset(), 56);
}

TEST_F(PanelMetrics, CornerButtonsShrinkWithTheWindow) {
  const auto scale = synth.GetScaleMenuButtonRect(1700, 900);
  EXPECT_EQ(scale.L, 1619.5f);
  EXPECT_EQ(scale.R, 1682);
  EXPECT_EQ(scale.B, 900 - 130 - 24);
  EXPECT_EQ(synth.GetVideoSynthButtonRect(1700, 900).R, 1612);
  EXPECT_EQ(synth.GetMidiSeqButtonRect(1700, 900).R, 1529.5f);
  EXPECT_EQ(synth.GetUnfocusButtonRect(1700, 900).R, 1437);
  synth.panels.focusedOscillator = 3;
  EXPECT_NEAR(synth.GetScaleMenuButtonRect(200, 900).Height(), 27.5 * 0.435, 1e-3);
}

}  // namespace
}  // namespace zarvine
