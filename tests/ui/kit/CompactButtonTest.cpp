/*
 * Pins scale and font size of compact buttons to their height, where 22 means scale 1, and the
 * fitting of labels to their width.
 */
#include "ui/kit/CompactButton.h"

#include <gtest/gtest.h>

using namespace zarvine;

TEST(CompactButton, SizesFollowTheHeight) {
  EXPECT_FLOAT_EQ(CompactScale({0, 0, 50, 11}), 0.5f);
  EXPECT_FLOAT_EQ(GetCompactFontSize({0, 0, 50, 11}), 5.5f);
  EXPECT_FLOAT_EQ(CompactScale({0, 0, 50, 44}), 2);
  EXPECT_FLOAT_EQ(GetCompactFontSize({0, 0, 50, 44}), 22);
}

TEST(CompactButton, LongLabelsShrinkToTheWidthButStayReadable) {
  IGraphics g(nullptr, 400, 300);
  const std::string text = "SPECTROMETER";
  const float width = g.MeasureText({.size = 11, .font = "Roboto-Bold"}, text).width;
  // The last argument is room kept free: width + 8 just fits at 11, 0.6 of the width gives 6.6,
  // and a button 12 wide stops at 5.
  EXPECT_FLOAT_EQ(FitCompactLabelFontSize(g, {0, 0, width + 8, 22}, text, 0, 8), 11);
  EXPECT_NEAR(FitCompactLabelFontSize(g, {0, 0, width * 0.6f + 8, 22}, text, 0, 8), 6.6f, 0.01f);
  EXPECT_FLOAT_EQ(FitCompactLabelFontSize(g, {0, 0, 12, 22}, text, 0, 8), 5);
}
