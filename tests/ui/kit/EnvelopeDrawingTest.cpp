/*
 * Pins the text of envelope labels: 999.9 stays in milliseconds, 1500 becomes 1.50 s, sustain is a
 * percentage and no stage gives no text.
 */
#include "ui/kit/EnvelopeDrawing.h"

#include <gtest/gtest.h>

namespace zarvine {
namespace {

TEST(EnvelopeDrawing, LabelsChangeToSecondsFromOneOn) {
  EXPECT_EQ(FormatEnvelopeLabel(DrawnStage::kAttack, 1500), "A: 1.50 s");
  EXPECT_EQ(FormatEnvelopeLabel(DrawnStage::kDecay, 999.9), "D: 999.9 ms");
  EXPECT_EQ(FormatEnvelopeLabel(DrawnStage::kSustain, 70), "S: 70%");
  EXPECT_EQ(FormatEnvelopeLabel(DrawnStage::kNone, 70), "");
}

}  // namespace
}  // namespace zarvine
