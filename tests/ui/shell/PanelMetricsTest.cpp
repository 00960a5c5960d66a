#include "ui/shell/PanelMetrics.h"

#include <gtest/gtest.h>
#include "framework/graphics/Types.h"
#include "persistence/PanelState.h"
#include "plugin/Settings.h"
#include "plugin/Zarvine.h"
#include "support/TestHost.h"

namespace zarvine {
namespace {

TEST(PanelMetrics, PanelsTakeTheirHeights) {
  PanelMetrics metrics{.width = 680};
  EXPECT_EQ(metrics.GetTopPanelHeight(), 130);
  metrics.topForm = 1;
  EXPECT_EQ(metrics.GetTopInset(), 58);
  metrics.topForm = 2;
  EXPECT_EQ(metrics.GetTopInset(), 28);
  metrics.macroEdge = 108;
  EXPECT_EQ(metrics.GetTopInset(), 108);

  EXPECT_EQ(metrics.GetBottomPanelHeight(), 130);
  metrics.width = 679;
  EXPECT_EQ(metrics.GetBottomPanelHeight(), 156);
  metrics.hidesKeyboard = true;
  EXPECT_EQ(metrics.GetBottomInset(), 56);
}

TEST(PanelMetrics, CornerButtonsShrinkWithTheWindow) {
  PanelMetrics metrics{.width = 1700, .height = 900};
  const auto scale = metrics.CornerButton(PanelMetrics::kScaleMenu);
  EXPECT_EQ(scale.L, 1619.5f);
  EXPECT_EQ(scale.R, 1682);
  EXPECT_EQ(scale.B, 900 - 130 - 24);
  EXPECT_EQ(metrics.CornerButton(PanelMetrics::kVideoSynth).R, 1612);
  EXPECT_EQ(metrics.CornerButton(PanelMetrics::kMidiSeq).R, 1529.5f);
  EXPECT_EQ(metrics.CornerButton(PanelMetrics::kUnfocus).R, 1437);
  metrics.width = 200;
  metrics.hasFocus = true;
  EXPECT_NEAR(metrics.CornerButton(PanelMetrics::kScaleMenu).Height(), 27.5 * 0.435, 1e-3);
}

}  // namespace
}  // namespace zarvine
