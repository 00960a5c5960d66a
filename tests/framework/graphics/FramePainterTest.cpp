/*
 * Checks that FramePainter paints little more than what changed and still leaves the image that a
 * full painting would give. Lists of commands are recorded on a canvas, Paint brings an image up
 * to date with them and returns the rectangles it changed, and PaintLists paints the same lists
 * afresh for comparison. Paint builds on what it painted the last time, so a painter has to be
 * given the same image again and again.
 */
#include "framework/graphics/FramePainter.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

#include "support/DrawingScene.h"
#include "support/Painted.h"

using namespace iplug::igraphics;

namespace {

constexpr int kWidth = int(DrawingScene::kWidth), kHeight = int(DrawingScene::kHeight);

struct Painting {
  // The painter is made from the canvas's raster, so canvas has to stay declared before it. The
  // first, complete painting is done here, and later calls to Paint start from it.
  Painting() : painter(canvas.Raster()) {
    canvas.SetSurface(kWidth, kHeight, 1, 1);
    scene.RecordAll(canvas);
    painter.Paint(scene.Lists(), image.View());
  }
  Canvas canvas{1};
  DrawingScene scene;
  FramePainter painter;
  TestImage image{kWidth, kHeight};
};

}  // namespace

TEST(FramePainter, PaintsNothingWhenNothingChanged) {
  Painting p;
  EXPECT_GT(p.painter.PaintedTiles(), 500);
  // Records the same scene once more: the painter must go by what the lists contain, not by
  // whether they were recorded again.
  p.scene.RecordAll(p.canvas);
  EXPECT_TRUE(p.painter.Paint(p.scene.Lists(), p.image.View()).empty());
  EXPECT_EQ(p.painter.PaintedTiles(), 0);
}

TEST(FramePainter, OneKnobCostsFewTiles) {
  Painting p;
  for (int knob = 0; knob < DrawingScene::kKnobs; knob += 13) {
    p.scene.TurnKnob(p.canvas, knob, 0.123f);
    const auto changed = p.painter.Paint(p.scene.Lists(), p.image.View());
    int64_t pixels = 0;
    for (const PixelRect& r : changed) pixels += r.Area();
    EXPECT_LE(p.painter.PaintedTiles(), 6);
    EXPECT_GT(pixels, 0);
    EXPECT_LE(pixels, 60 * 70);
  }
  // Shows that the tiles left out were rightly left out, with the changes of all turned knobs
  // added up.
  EXPECT_EQ(CompareImages(PaintLists(p.canvas, p.scene.Lists(), kWidth, kHeight), p.image, "knobs"),
            "");
}

TEST(FramePainter, WhatStaysOfADrawingIsNotPaintedAgain) {
  Canvas canvas(1);
  canvas.SetSurface(kWidth, kHeight, 1, 1);
  CommandList list;
  const std::vector<const CommandList*> lists = {&list};
  const auto draw = [&](float hand) {
    canvas.BeginList(list);
    canvas.FillCircle(IColor::Opaque(200, 80, 80), 100, 100, 60);
    canvas.DrawArc(IColor::Opaque(255, 255, 255), 100, 100, 50, 0, hand, 3);
    canvas.EndList();
  };
  TestImage image(kWidth, kHeight);
  FramePainter painter(canvas.Raster());
  draw(20);
  painter.Paint(lists, image.View());
  // The arc grows by 10 degrees at radius 50, which is about 9 pixels of length, while the circle
  // stays. The limit is 450 pixels; the square around the whole circle would have 120 x 120.
  draw(30);
  int64_t pixels = 0;
  for (const PixelRect& r : painter.Paint(lists, image.View())) pixels += r.Area();
  EXPECT_GT(pixels, 0);
  EXPECT_LT(pixels, 30 * 15);
  EXPECT_EQ(CompareImages(PaintLists(canvas, lists, kWidth, kHeight), image, "arc"), "");
}

TEST(FramePainter, AnyNumberOfThreadsPaintsTheSame) {
  for (const float scale : {0.75f, 1.0f, 2.0f}) {
    TestImage first;
    // One thread has to come first, as its image is the measure for the others.
    for (const int threads : {1, 2, 4}) {
      Canvas canvas(threads);
      const int width = int(kWidth * scale), height = int(kHeight * scale);
      canvas.SetSurface(width, height, scale, 1);
      DrawingScene scene;
      scene.RecordAll(canvas);
      TestImage image = PaintLists(canvas, scene.Lists(), width, height);
      if (threads == 1)
        first = std::move(image);
      else
        EXPECT_EQ(CompareImages(first, image, "threads"), "") << threads << " at " << scale;
    }
  }
}

// Lists change, come, go and swap places in any order; the window always shows what a full painting
// shows, and what is told as changed is all that changed.
TEST(FramePainter, RandomStepsEqualFullPaintings) {
  constexpr int kSide = 300;
  // A fixed seed and a plain remainder give the same numbers on every platform, which the standard
  // distributions do not promise.
  std::mt19937 random(7);
  // Gives low up to high - 1, so high has to be above low.
  const auto number = [&](int low, int high) { return low + int(random() % uint32_t(high - low)); };
  Canvas canvas(1);
  canvas.SetSurface(kSide, kSide, 1, 1);
  std::vector<uint8_t> rgba(16 * 16 * 4, 200);
  const int picture = CreateImage(16, 16, rgba.data(), false);

  // Pointers into this vector are kept in visible, so it must not grow from here on.
  std::vector<CommandList> lists(60);
  const auto record = [&](CommandList& list) {
    canvas.BeginList(list);
    for (int calls = number(0, 4); calls > 0; --calls) {
      const float x = float(number(-40, kSide)) + 0.3f, y = float(number(-40, kSide));
      const float w = float(number(1, 160)), h = float(number(1, 160));
      // Once in three times the first number is 0 and the colour translucent, so that what lies
      // below shows through.
      const IColor colour{number(0, 3) ? 255 : 90, number(0, 256), number(0, 256), number(0, 256)};
      const IRECT r{x, y, x + w, y + h};
      switch (number(0, 8)) {
        case 0:
          canvas.FillRect(colour, r);
          break;
        case 1:
          canvas.FillRoundRect(colour, r, 9);
          break;
        case 2:
          canvas.DrawCircle(colour, x, y, w / 2, 2.5f);
          break;
        case 3:
          canvas.DrawText({.size = 16, .colour = colour}, "Some text", r);
          break;
        case 4:
          canvas.FillWithImage(r, picture, x, y, w, h);
          break;
        case 5:
          canvas.DrawLine(colour, x, y, x + w, y + h, 3);
          break;
        case 6:
          canvas.PathClipRegion(r);
          break;
        default:
          canvas.DrawDropShadow(r, r.Grow(10), 2, 5, 10);
      }
    }
    canvas.EndList();
  };
  std::vector<const CommandList*> visible;
  for (CommandList& list : lists) {
    record(list);
    visible.push_back(&list);
  }
  FramePainter painter(canvas.Raster());
  TestImage image(kSide, kSide);
  for (int step = 0; step < 1000; ++step) {
    switch (number(0, 5)) {
      case 0:  // hide
        // At least 10 lists stay, so the swap below never meets an empty vector.
        if (visible.size() > 10) visible.erase(visible.begin() + number(0, int(visible.size())));
        break;
      case 1: {  // show
        const CommandList* list = &lists[size_t(number(0, int(lists.size())))];
        // A list is not shown twice, and the new one may go to any place, the end included.
        if (std::find(visible.begin(), visible.end(), list) == visible.end())
          visible.insert(visible.begin() + number(0, int(visible.size()) + 1), list);
        break;
      }
      case 2:
        std::swap(visible[size_t(number(0, int(visible.size())))], visible.front());
        break;
      case 3:
        // One pixel of the picture changes while no list is recorded anew, and the lists that use
        // it still have to be painted again.
        rgba[0] = uint8_t(step);
        UpdateImage(picture, number(0, 16), number(0, 16), 1, 1, rgba.data(), 1);
        break;
      default:
        record(lists[size_t(number(0, int(lists.size())))]);
    }
    // Copied before Paint and then given just the rectangles that Paint returns: a pixel that
    // changed outside of them would make the two images differ.
    TestImage handedOver = image;
    for (const PixelRect& r : painter.Paint(visible, image.View()))
      for (int y = r.top; y < r.bottom; ++y)
        std::copy_n(&image.pixels[size_t(y * kSide + r.left)], r.Width(),
                    &handedOver.pixels[size_t(y * kSide + r.left)]);
    ASSERT_EQ(CompareImages(image, handedOver, "handed-over"), "") << "step " << step;
    ASSERT_EQ(CompareImages(PaintLists(canvas, visible, kSide, kSide), image, "steps"), "")
        << "step " << step;
  }
  DeleteImage(picture);
}
