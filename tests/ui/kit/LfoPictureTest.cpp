/*
 * Checks the small picture of an LFO against the numbers that it stands for: how many cycles it
 * spans, where a square jumps, and whether its line follows the generator. For the last check both
 * start from the same phase and random counter, and the picture's points are compared with the
 * generator's samples.
 */
#include "ui/kit/LfoPicture.h"

#include <gtest/gtest.h>

#include <cmath>

#include "dsp/CustomShape.h"
#include "dsp/LfoGenerator.h"

namespace zarvine {
namespace {

TEST(LfoPicture, ShowsThreeQuartersOfASecond) {
  // 0.75 seconds at rate 2 are 1.5 cycles. Rate 0.5 would give 0.375 and is raised to 0.75; rate
  // 40 would give 30 and is held at 16.
  EXPECT_EQ(LfoPicture::CyclesFor(2), 1.5);
  EXPECT_EQ(LfoPicture::CyclesFor(0.5), 0.75);
  EXPECT_EQ(LfoPicture::CyclesFor(40), 16);
}

TEST(LfoPicture, SquaresHaveUprightEdges) {
  // x runs from 0 to 1 over the picture, so the phase goes from 0.3 to 1.8 and passes the jumps at
  // 0.5, 1 and 1.5.
  const LfoPicture picture{.shape = kLfoSquare, .phase = 0.3, .cycles = 1.5};
  const auto points = picture.Trace(7);  // columns that miss every edge
  std::vector<double> edges;
  for (size_t i = 1; i < points.size(); ++i) {
    if (points[i].y == points[i - 1].y) continue;
    // An edge is upright when the points before and after the jump share their x, although no
    // column falls on it.
    EXPECT_NEAR(points[i].x, points[i - 1].x, 1e-6);
    edges.push_back(0.3 + points[i].x * 1.5);
  }
  ASSERT_EQ(edges.size(), 3u);
  EXPECT_NEAR(edges[0], 0.5, 1e-6);
  EXPECT_NEAR(edges[1], 1, 1e-6);
  EXPECT_NEAR(edges[2], 1.5, 1e-6);
}

// What is drawn is what the LFO will do.
TEST(LfoPicture, FollowsTheGenerator) {
  constexpr double kRate = 1000;
  CustomShape drawn;
  drawn.points = {{0, -0.5}, {0.25, 1}, {0.6, 0.2}, {1, -0.5}};
  drawn.RebuildTable();
  drawn.RefreshAudioTable();
  for (int shape = 0; shape < kLfoShapes; ++shape) {
    for (const bool mirror : {false, true}) {
      LfoGenerator lfo;
      lfo.shape = shape;
      lfo.mirror = mirror;
      lfo.rate = 2;
      lfo.gain = 1;
      lfo.SetSampleRate(kRate);
      lfo.Retrigger(true, 0, 0, 0);
      lfo.UpdateRate(120);
      // Made after the retrigger and before the first tick, as both phase and counter are copied
      // from the generator and have to be those of its start.
      const LfoPicture picture{.shape = shape,
                               .mirror = mirror,
                               .drawn = &drawn,
                               .phase = lfo.phase,
                               .cycles = 1.5,
                               .randomCounter = lfo.randomCounter};
      std::vector<double> heard;
      // 750 samples at 1000 per second and rate 2 are the 1.5 cycles of the picture, so x * 750 is
      // the index of the matching sample.
      for (int i = 0; i < 750; ++i) heard.push_back(lfo.Tick(kRate, drawn.AudioTable(), true));
      int far = 0;
      for (const LfoPicture::Point& point : picture.Trace(60)) {
        const int at = int(point.x * 750);
        // Leaving out both ends keeps the search of four samples to either side within the 750.
        if (at < 8 || at > 740) continue;
        // Near a jump the two may be a sample apart.
        double least = 10;
        for (int i = -4; i <= 4; ++i) {
          least = std::min(least, std::abs(heard[size_t(at + i)] - point.y));
        }
        far += least > 0.05;
      }
      EXPECT_EQ(far, 0) << "shape " << shape << (mirror ? ", mirrored" : "");
    }
  }
}

}  // namespace
}  // namespace zarvine
