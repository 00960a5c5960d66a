/*
 * Draws on small canvases and checks the pixels that come out. Painted runs a drawing function and
 * gives the image; the tests add up its light, look at single pixels or compare two images, where
 * an empty text from CompareImages means that they are alike. Several tests reach the same picture
 * in two ways, such as through a layer and through direct calls. Those that need the canvas or its
 * list afterwards record between BeginList and EndList themselves.
 */
#include "framework/graphics/Canvas.h"

#include <gtest/gtest.h>

#include <functional>
#include <numbers>

#include "framework/graphics/CanvasRaster.h"
#include "support/Painted.h"

using namespace iplug::igraphics;

namespace {

constexpr IColor kWhite{255, 255, 255, 255};
constexpr float kPi = std::numbers::pi_v<float>;

// How many layout units are white, parts of pixels included.
double WhiteArea(const TestImage& image, float scale) {
  double sum = 0;
  // The ground is black, so the blue byte of a white shape tells its coverage: 255 for a full
  // pixel, about 128 for half of one. At scale 2 a unit has four pixels, hence the two divisions
  // below.
  for (const uint32_t pixel : image.pixels) sum += double(pixel & 255) / 255;
  return sum / scale / scale;
}

}  // namespace

// Whatever the scale and however a shape lies between pixels, it covers its area.
TEST(Canvas, ShapesCoverTheirArea) {
  const struct {
    const char* name;
    double area;
    std::function<void(Canvas&)> draw;
  } shapes[] = {
      {"rectangle", 20.5 * 10.25,
       [](Canvas& g) {
         g.FillRect(kWhite, {10.2f, 20.3f, 30.7f, 30.55f});
       }},
      {"thin rectangle", 40 * 0.3,
       [](Canvas& g) {
         g.FillRect(kWhite, {10, 20.5f, 50, 20.8f});
       }},
      {"outline", 2 * 2 * 70,
       [](Canvas& g) {
         // Half of the line lies outside of the rectangle and half inside: 42 x 32 less 38 x 28
         // makes 280.
         g.DrawRect(kWhite, {10, 10, 50, 40}, 2);
       }},
      {"round rectangle", 40 * 30 - (4 - kPi) * 64,
       [](Canvas& g) {
         // The four corners lose a square of 8 x 8 less a quarter circle each, together (4 - pi) x
         // 64.
         g.FillRoundRect(kWhite, {10.3f, 10.6f, 50.3f, 40.6f}, 8);
       }},
      {"radius above half the side", kPi * 100,
       [](Canvas& g) {
         // The radius is held to half the side, 10, which leaves a circle.
         g.FillRoundRect(kWhite, {10, 10, 30, 30}, 99);
       }},
      {"circle", kPi * 225, [](Canvas& g) { g.FillCircle(kWhite, 40.4f, 40.1f, 15); }},
      {"ring", 2 * kPi * 15 * 3, [](Canvas& g) { g.DrawCircle(kWhite, 40.4f, 40.1f, 15, 3); }},
      {"arc", 1.5 * kPi * 15 * 3, [](Canvas& g) { g.DrawArc(kWhite, 40, 40, 15, -135, 135, 3); }},
      {"short arc", kPi / 6 * 15 * 3,
       [](Canvas& g) { g.DrawArc(kWhite, 40, 40, 15, 100, 130, 3); }},
      {"triangle", 600, [](Canvas& g) { g.FillTriangle(kWhite, 10, 10, 50, 10, 30, 40); }},
      {"slanted line", 50 * 2, [](Canvas& g) { g.DrawLine(kWhite, 10, 10, 50, 40, 2); }},
      {"level line", 40 * 1.5, [](Canvas& g) { g.DrawLine(kWhite, 10, 20, 50, 20, 1.5f); }},
      {"dotted line", 20 * 2, [](Canvas& g) { g.DrawDottedLine(kWhite, 10, 20, 50, 20, 2, 4); }},
      {"stroke with miter joins", 3 * 4 * 30,
       [](Canvas& g) {
         // Full corners give 33 x 33 less 27 x 27, which is 360; cut ones would cover less.
         g.PathRect({20, 20, 50, 50});
         g.PathStroke(kWhite, 3);
       }},
      {"stroke with round caps", 40 * 4 + kPi * 4,
       [](Canvas& g) {
         g.PathMoveTo(20, 30);
         g.PathLineTo(60, 30);
         g.PathStroke(kWhite, 4, {LineCap::Round, LineJoin::Round});
       }},
      {"rectangle with a hole", 60 * 60 - kPi * 400,
       [](Canvas& g) {
         // The hole comes from the fill rule: a point in the circle lies within two outlines, and
         // an even number stays empty.
         g.PathRect({10, 10, 70, 70});
         g.PathCircle(40, 40, 20);
         g.PathFill(kWhite, FillRule::EvenOdd);
       }},
      {"stretched", 2 * 20 * 10,
       [](Canvas& g) {
         g.SaveTransform();
         g.Scale(2, 1);
         g.FillRect(kWhite, {10, 30, 30, 40});
         g.RestoreTransform();
       }},
      {"nothing", 0,
       [](Canvas& g) {
         // Nothing here may leave a mark: swapped sides, a negative radius, a line without width,
         // an arc without sweep, a last argument of 0, and a stroke with no path begun.
         g.FillRect(kWhite, {30, 30, 20, 40});
         g.FillCircle(kWhite, 40, 40, -3);
         g.DrawLine(kWhite, 10, 10, 50, 40, 0);
         g.DrawArc(kWhite, 40, 40, 10, 20, 20, 3);
         g.FillRect(kWhite, {10, 10, 30, 30}, 0);
         g.PathStroke(kWhite, 3);
       }},
  };
  for (const float scale : {0.5f, 1.0f, 2.0f}) {
    for (const auto& shape : shapes) {
      const double area = WhiteArea(Painted(80, 80, shape.draw, scale), scale);
      // The slack is 2 percent plus half a unit, so the thin rectangle with its area of 12 may be
      // off by 0.74.
      EXPECT_NEAR(area, shape.area, 0.02 * shape.area + 0.5) << shape.name << " at " << scale;
    }
  }
}

TEST(Canvas, SurvivesWildNumbers) {
  const float huge = 1e30f, nan = std::nanf("");
  const TestImage image = Painted(80, 80, [&](Canvas& g) {
    g.FillRect(kWhite, {-huge, -huge, huge, huge});
    // With NaN for its sides the black rectangle has to vanish; if it were drawn, it could darken
    // the pixel that is tested at the end.
    g.FillRect({255, 0, 0, 0}, {nan, 0, nan, 80});
    g.DrawLine({255, 0, 0, 0}, nan, 0, 10, 10, 1);
    g.DrawLine(kWhite, -huge, 0, huge, 80, 1);
    g.FillCircle(kWhite, 0, 0, 1e7f);
    g.DrawRoundRect(kWhite, {-1e6f, -1e6f, 1e6f, 1e6f}, 1e5f, 3);
    g.PathMoveTo(-1e7f, 0);
    g.PathLineTo(1e7f, 1e7f);
    g.PathLineTo(0, huge);
    g.PathFill(kWhite);
    g.DrawText({.size = huge}, "x", {0, 0, 80, 80});
    const uint8_t pixel[] = {255, 255, 255, 255};
    const int id = CreateImage(1, 1, pixel, false);
    for (const float extent : {1e-20f, 1e-4f, 1e10f, huge})
      g.FillWithImage({0, 0, 80, 80}, id, 0, 0, extent, extent);
  });
  EXPECT_EQ(image.At(40, 40), 0xFFFFFFFF);
}

TEST(Canvas, ClipsReplaceOneAnotherAndMeetWithoutSeam) {
  const TestImage image = Painted(90, 20, [](Canvas& g) {
    for (const float x : {0.0f, 10.4f, 20.8f}) {  // half transparent: an overlap would be brighter
      // Edges go to whole pixels: 10.4 to 10, 20.8 to 21 and 31.2 to 31. Neighbours round the edge
      // they share alike, so there is neither gap nor overlap. If a clip were cut by the one
      // before it, the second strip would come out empty.
      g.PathClipRegion({x, 0, x + 10.4f, 20});
      g.FillRect({128, 255, 255, 255}, {0, 0, 90, 20});
    }
    // A clip without width lets nothing through, whereas the call without arguments below lifts
    // the clip.
    g.PathClipRegion({50, 5, 50, 15});
    g.FillRect(kWhite, {0, 0, 90, 20});
    g.PathClipRegion();
    g.FillRect(kWhite, {80, 0, 90, 20});
  });
  for (int x = 0; x < 31; ++x) EXPECT_EQ(image.At(x, 10), 0xFF808080) << x;
  for (int x = 31; x < 80; ++x) EXPECT_EQ(image.At(x, 10), 0xFF000000) << x;
  EXPECT_EQ(image.At(85, 10), 0xFFFFFFFF);
}

// Shapes that are mostly out of sight are drawn in part: it must be the right one.
TEST(Canvas, ScrolledShapesLookLikeTheirPartOfTheWhole) {
  const auto draw = [](Canvas& g) {
    // The part shows x from 1200 to 1400 and y from 50 to 250. At x = 1200 the circle's upper edge
    // lies at 900 - sqrt(800 x 800 - 200 x 200), about 125, so the edge itself is compared and not
    // just the inside.
    g.FillCircle({255, 60, 70, 90}, 1000, 900, 800);
    g.DrawCircle(kWhite, 1000, 900, 790, 5);
    g.DrawRoundRect({255, 255, 0, 0}, {100, 80, 1900, 900}, 400, 7);
    for (int i = 0; i <= 2000; i += 2) {
      const float y = 150 + 60 * std::sin(float(i) * 0.02f);
      if (i == 0)
        g.PathMoveTo(0, y);
      else
        g.PathLineTo(float(i), y);
    }
    g.PathStroke({255, 90, 200, 255}, 2);
    g.FillTriangle({120, 0, 255, 0}, 0, 0, 2000, 100, 500, 1900);
  };
  const TestImage whole = Painted(2000, 300, draw);
  const TestImage part = Painted(200, 200, [&](Canvas& g) {
    g.Translate(-1200, -50);
    draw(g);
  });
  TestImage expected(200, 200);
  for (int y = 0; y < 200; ++y)
    for (int x = 0; x < 200; ++x) expected.View().pixels[y * 200 + x] = whole.At(x + 1200, y + 50);
  EXPECT_EQ(CompareImages(expected, part, "scrolled", 3), "");
}

TEST(Canvas, ShadowIsSoftAndStaysInside) {
  const TestImage image = Painted(80, 80, [](Canvas& g) {
    g.FillRect(kWhite, {0, 0, 80, 80});
    g.DrawDropShadow({20, 20, 60, 60}, {10, 10, 70, 64}, 2, 5, 10);
  });
  const auto light = [&](int x, int y) { return image.At(x, y) & 255; };
  EXPECT_EQ(light(40, 40), 0u);
  EXPECT_GT(light(65, 40), light(61, 40));
  EXPECT_LT(light(64, 40), 255u);
  EXPECT_EQ(light(40, 65), 255u);  // outside of the outer rectangle
}

TEST(Canvas, LayersNestAndScale) {
  Canvas canvas(1);
  canvas.SetSurface(200, 100, 1, 1);
  CommandList list;
  canvas.BeginList(list);
  canvas.FillRect({255, 0, 0, 255}, {0, 0, 200, 100});
  canvas.PathClipRegion({0, 0, 150, 100});

  canvas.BeginLayer({10, 10, 60, 60});
  canvas.FillRect({255, 255, 0, 0}, {10, 10, 60, 60});
  canvas.BeginLayer({20, 20, 40, 40});  // while the other one is recorded
  // The layer reaches from 20 to 40, so of this rectangle just the layer's upper half, y from 20
  // to 30, is kept.
  canvas.FillRect({255, 0, 255, 0}, {0, 0, 100, 30});
  const auto inner = canvas.EndLayer();
  canvas.DrawLayer(*inner, {20, 20, 40, 40});
  const auto outer = canvas.EndLayer();

  canvas.DrawLayer(*outer, {10, 10, 60, 60});
  canvas.DrawLayer(*inner, {100, 0, 200, 100});  // five times as large, clipped at 150
  canvas.EndList();
  const TestImage image = PaintLists(canvas, {&list}, 200, 100);
  EXPECT_EQ(image.At(15, 15), 0xFFFF0000);
  EXPECT_EQ(image.At(30, 25), 0xFF00FF00);
  EXPECT_EQ(image.At(30, 35), 0xFFFF0000);  // the inner layer is empty there
  EXPECT_EQ(image.At(70, 50), 0xFF0000FF);
  EXPECT_EQ(image.At(120, 20), 0xFF00FF00);
  // Five times as large, the green half ends at y = 50; below it the layer is clear and the blue
  // ground shows.
  EXPECT_EQ(image.At(120, 80), 0xFF0000FF);
  // This also shows that the clip set before the layers holds again after them.
  EXPECT_EQ(image.At(160, 20), 0xFF0000FF);

  EXPECT_TRUE(canvas.LayerValid(outer.get()));
  // The scale goes from 1 to 2, and the layers were made for the old one.
  canvas.SetSurface(400, 200, 2, 1);
  EXPECT_FALSE(canvas.LayerValid(outer.get()));
  EXPECT_FALSE(canvas.LayerValid(nullptr));
}

// Round rectangles share the masks of their corners, also with one that is nothing but corners.
TEST(Canvas, RoundRectanglesOfAllWidthsShareTheirCorners) {
  // With a radius of 4, the first width of 8 leaves no straight part between the corners.
  for (int narrow = 8; narrow < 24; ++narrow) {
    const auto wide = [](Canvas& g) { g.FillRoundRect(kWhite, {0, 30, 70, 50}, 4); };
    const TestImage alone = Painted(80, 60, wide);
    const TestImage after = Painted(80, 60, [&](Canvas& g) {
      g.FillRoundRect(kWhite, {0, 0, float(narrow), 20}, 4);
      // Hides the narrow one, so that it can affect the comparison only through what it left
      // behind for the wide one.
      g.FillRect({255, 0, 0, 0}, {0, 0, 80, 25});
      wide(g);
    });
    ASSERT_EQ(CompareImages(alone, after, "corners"), "") << narrow;
  }
}

// A layer shows what the same calls draw directly, up to the rounding of a second blending.
TEST(Canvas, LayerLooksLikeDirectDrawing) {
  const auto draw = [](Canvas& g) {
    g.FillRoundRect({255, 60, 70, 90}, {5.5f, 5.5f, 74, 74}, 9);
    g.DrawText({.size = 15, .colour = kWhite}, "Layer", {0, 0, 80, 40});
    g.DrawCircle({180, 90, 200, 255}, 40, 50, 14, 2.5f);
  };
  for (const float scale : {0.5f, 1.5f}) {
    const TestImage direct = Painted(80, 80, draw, scale);
    const TestImage layered = Painted(
        80, 80,
        [&](Canvas& g) {
          g.BeginLayer({0, 0, 80, 80});
          draw(g);
          g.DrawLayer(*g.EndLayer(), {0, 0, 80, 80});
        },
        scale);
    EXPECT_EQ(CompareImages(direct, layered, "layer", 2), "");
  }
}

// A drawing that is shown later is the same to the pixel, whatever stands before it in the list.
TEST(Canvas, DrawingLooksLikeDirectDrawing) {
  // Mixes clip, text, stroke, gradient and layer, since each has to come through the storing
  // unchanged. The clip is lifted at the end, or it would cut what is drawn next.
  const auto draw = [](Canvas& g, float y) {
    g.PathClipRegion({0, 0, 70, 80});
    g.FillRoundRect({255, 60, 70, 90}, {5.5f, y, 74, y + 30}, 9);
    g.DrawText({.size = 15, .colour = kWhite}, "Again", {0, y, 80, y + 15});
    g.PathMoveTo(10, y + 5);
    g.PathLineTo(60, y + 25);
    g.PathStroke({180, 90, 200, 255}, 2);
    g.PathCircle(40, y + 20, 9);
    g.PathFillRadial(40, y + 20, 9, {{0, kWhite}, {1, {255, 200, 0, 0}}});
    g.BeginLayer({0, 0, 10, 10});
    g.FillCircle(kWhite, 5, 5, 5);
    g.DrawLayer(*g.EndLayer(), {50, y, 65, y + 15});
    g.PathClipRegion();
  };
  const TestImage direct = Painted(80, 80, [&](Canvas& g) {
    draw(g, 2);
    draw(g, 40);
  });
  const TestImage shown = Painted(80, 80, [&](Canvas& g) {
    // The lower half is stored before the upper one is drawn but shown after it, which gives the
    // order of the direct image.
    g.BeginDrawing();
    draw(g, 40);
    const auto drawing = g.EndDrawing();
    draw(g, 2);
    g.ShowDrawing(*drawing);
    EXPECT_TRUE(g.DrawingValid(drawing.get()));
  });
  EXPECT_EQ(CompareImages(direct, shown, "drawing"), "");
}

TEST(Canvas, ListTellsWhatItPaintsAndHides) {
  Canvas canvas(1);
  canvas.SetSurface(200, 200, 2, 1);
  CommandList list;
  canvas.BeginList(list);
  canvas.FillRoundRect(kWhite, {10, 10, 50, 60}, 5);
  canvas.FillCircle(kWhite, 50, 20, 10);
  canvas.FillRect(kWhite, {-50, -50, -20, -20});  // out of sight: not recorded
  canvas.EndList();
  // In pixels at scale 2: the round rectangle covers 20 to 100 across, and the circle reaches 50 +
  // 10 units, which is 120.
  EXPECT_EQ(list.Bounds(), (PixelRect{20, 20, 120, 120}));
  // The rows with round corners are left out: 10 + 5 units give 30 at the top, 60 - 5 give 110 at
  // the bottom.
  EXPECT_EQ(list.Opaque(), (PixelRect{20, 30, 100, 110}));
  EXPECT_EQ(list.commands.size(), 2u);
}
