#include "dsp/CustomShape.h"

#include <gtest/gtest.h>

#include <atomic>
#include <cmath>
#include <limits>
#include <thread>

namespace zarvine {

TEST(CustomShape, StartsAsATriangleThatWraps) {
  const CustomShape shape;
  for (const auto& [x, y] : {std::pair{0.0, 0.0},
                             {0.125, 0.5},
                             {0.25, 1.0},
                             {0.5, 0.0},
                             {0.75, -1.0},
                             {1.0, 0.0},
                             {1.25, 1.0},
                             {-0.25, -1.0}}) {
    EXPECT_NEAR(shape.Evaluate(x), y, 1e-12) << x;
    EXPECT_NEAR(shape.Lookup(x), y, 1e-12) << x;
  }
  EXPECT_EQ(shape.Lookup(std::numeric_limits<double>::infinity()), 0);
}

TEST(CustomShape, EndsStepsAndGaps) {
  CustomShape shape;
  shape.points = {{0.2, 0.1}, {0.5, 0.5}, {0.5, -0.5}, {1, 0.75}};
  shape.RebuildTable();
  EXPECT_EQ(shape.Lookup(1), 0.75);    // the end, not the start
  EXPECT_EQ(shape.Lookup(0.1), 0.75);  // nothing drawn there
  EXPECT_NEAR(shape.Evaluate(0.5 - 1e-9), 0.5, 1e-6);
  EXPECT_EQ(shape.Evaluate(0.5), -0.5);
  shape.points.clear();
  shape.RebuildTable();
  EXPECT_EQ(shape.Lookup(0.3), 0);
}

TEST(CustomShape, CurvesBowTheSameWayWhicheverWayTheyRun) {
  struct {
    double from, to, curve;
    bool sCurve;
    double quarter;  // of the way from `from` to `to`, at a quarter of the segment
  } const cases[] = {
      {0, 1, 0.25, false, 1 - 0.75 * 0.75}, {0, 1, -0.25, false, 0.0625},
      {1, 0, 0.25, false, 0.0625},          {1, 0, -0.25, false, 1 - 0.75 * 0.75},
      {0, 1, 0.0005, false, 0.25},          {0, 1, 1.0 / 3, true, 0.1},
  };
  for (const auto& c : cases) {
    CustomShape shape;
    shape.points = {{0, c.from, c.curve, c.sCurve}, {1, c.to}};
    EXPECT_NEAR(shape.Evaluate(0.25), c.from + (c.to - c.from) * c.quarter, 1e-12) << c.curve;
  }
}

// Two thousand redraws while another thread reads: every table it gets is a whole one.
TEST(CustomShape, TheAudioThreadNeverSeesHalfATable) {
  CustomShape shape;
  shape.points = {{0, 0}, {1, 0}};
  shape.RebuildTable();
  shape.RefreshAudioTable();
  std::atomic<bool> done{false};
  int torn = 0, changes = 0;
  std::thread audio([&] {
    double last = 0;
    while (!done) {
      shape.RefreshAudioTable();
      const double* table = shape.AudioTable();
      const double first = ReadShapeTable(table, 0);
      for (int i = 0; i < kShapeTableSize; ++i) torn += table[i] != first;
      changes += first != last;
      last = first;
    }
  });
  for (int i = 1; i <= 2000; ++i) {
    shape.points[0].y = shape.points[1].y = i;
    shape.RebuildTable();
  }
  done = true;
  audio.join();
  EXPECT_EQ(torn, 0);
  shape.RefreshAudioTable();
  EXPECT_EQ(shape.AudioTable()[7], 2000);
  EXPECT_GT(changes, 0);
}

}  // namespace zarvine
