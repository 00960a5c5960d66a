/*
 * Checks moving a key to the nearest one of a scale, and that scales repeat every twelve keys.
 */
#include "dsp/ScaleSnap.h"

#include <gtest/gtest.h>

namespace zarvine {
namespace {

constexpr int kMajor = 1, kWholeTone = 13;

TEST(ScaleSnap, TakesTheNearestKeyOfTheScaleTheLowerOneFirst) {
  EXPECT_EQ(SnapKeyToScale(61, 0, kMajor), 60);  // both neighbours fit
  EXPECT_EQ(SnapKeyToScale(60, 0, kMajor), 60);
  EXPECT_EQ(SnapKeyToScale(0, 0, kWholeTone), 0);
  EXPECT_EQ(SnapKeyToScale(0, 1, kWholeTone), 1);  // nothing below key 0
  // 126 lies 125 above root 1, ten octaves and 5 semitones, which is in the major scale.
  EXPECT_EQ(SnapKeyToScale(127, 1, kMajor), 126);
  // Keys past 127 and unknown scales leave the key as it is.
  EXPECT_EQ(SnapKeyToScale(130, 0, kMajor), 130);
  EXPECT_EQ(SnapKeyToScale(61, 0, 99), 61);
}

TEST(ScaleSnap, EveryScaleHoldsItsRootAndRepeatsEachOctave) {
  for (int scale = 0; scale < kScales; ++scale) {
    for (int root = 0; root < 12; ++root) {
      EXPECT_TRUE(IsKeyInScale(60 + root, root, scale)) << kScaleTable[scale].name;
      // Stops at 115 to keep key + 12 within 127.
      for (int key = 0; key < 116; ++key) {
        EXPECT_EQ(IsKeyInScale(key, root, scale), IsKeyInScale(key + 12, root, scale));
      }
    }
  }
  EXPECT_FALSE(IsKeyInScale(-1, 0, 0));
}

}  // namespace
}  // namespace zarvine
