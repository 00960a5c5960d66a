/*
 * Checks how pictures are stretched, repeated, shrunk, changed and deleted, by painting them and
 * reading pixels back. A picture is known by the id CreateImage returns, and recorded drawing
 * refers to that id, so a later UpdateImage or DeleteImage shows when the same commands are
 * painted again. Ids belong to no single canvas here, so the tests delete the pictures they made.
 */
#include "framework/graphics/Images.h"

#include <gtest/gtest.h>

#include "framework/graphics/FramePainter.h"
#include "support/Painted.h"

using namespace iplug::igraphics;

namespace {

// Each pixel (red, green, blue, alpha).
std::vector<uint8_t> Pixels(std::initializer_list<std::array<uint8_t, 4>> pixels) {
  std::vector<uint8_t> bytes;
  for (const auto& pixel : pixels) bytes.insert(bytes.end(), pixel.begin(), pixel.end());
  return bytes;
}

constexpr std::array<uint8_t, 4> kRed{255, 0, 0, 255}, kBlue{0, 0, 255, 255}, kClear{9, 9, 9, 0};

}  // namespace

TEST(Images, FillSpansAndRepeats) {
  const auto two = Pixels({kRed, kBlue});
  const int once = CreateImage(2, 1, two.data(), false),
            repeated = CreateImage(2, 1, two.data(), true);
  const TestImage image = Painted(80, 20, [&](Canvas& g) {
    // One copy of the picture is 40 wide and starts at x = 20, so the centres of its two pixels
    // fall on x = 30 (red) and x = 50 (blue), with a blend between them.
    g.FillWithImage({0, 0, 80, 10}, once, 20, 0, 40, 10);
    g.FillWithImage({0, 10, 80, 20}, repeated, 20, 0, 40, 10);
  });
  EXPECT_EQ(image.At(2, 5), 0xFFFF0000);  // beyond its edge a picture goes on as it ends
  EXPECT_EQ(image.At(29, 5), 0xFFFF0000);
  EXPECT_EQ(image.At(50, 5), 0xFF0000FF);
  EXPECT_EQ(image.At(79, 5), 0xFF0000FF);
  // Repeated copies also start at x = -20 and x = 60. So x = 9 lies by a blue centre and x = 70 by
  // a red one; the limits leave room for the blend.
  EXPECT_GT(image.At(9, 15) & 255, 240u);
  EXPECT_GT(image.At(70, 15) >> 16 & 255, 240u);
  DeleteImage(once);
  DeleteImage(repeated);
}

TEST(Images, ChangesShowWithoutDrawingAgain) {
  Canvas canvas(1);
  canvas.SetSurface(64, 64, 1, 1);
  const auto pixels = Pixels({kRed, kRed, kRed, kRed});
  const int id = CreateImage(2, 2, pixels.data(), false);
  CommandList list;
  canvas.BeginList(list);
  canvas.FillWithImage({0, 0, 64, 64}, id, 0, 0, 64, 64);
  canvas.EndList();

  TestImage image(64, 64);
  FramePainter painter(canvas.Raster());
  // The same list is painted three times without being recorded again; only the picture behind its
  // id changes.
  const CommandList* lists[] = {&list};
  painter.Paint(lists, image.View());
  EXPECT_EQ(image.At(60, 60), 0xFFFF0000);
  const auto blue = Pixels({kBlue});
  // Replaces the lower right of the four pixels, so (60, 60) turns blue while (3, 3) stays red.
  EXPECT_TRUE(UpdateImage(id, 1, 1, 1, 1, blue.data(), 1));
  painter.Paint(lists, image.View());
  EXPECT_EQ(image.At(60, 60), 0xFF0000FF);
  EXPECT_EQ(image.At(3, 3), 0xFFFF0000);
  DeleteImage(id);
  painter.Paint(lists, image.View());
  // The list still names the deleted picture. Painting it is allowed and leaves plain black.
  EXPECT_EQ(image.At(60, 60), 0xFF000000);

  EXPECT_FALSE(UpdateImage(id, 0, 0, 1, 1, blue.data(), 1));
  EXPECT_EQ(ImageSize(id).width, 0);
  EXPECT_GT(CreateImage(2, 2, pixels.data(), false), id);  // no id comes back
}

// Far smaller than it is, a picture is painted from copies of half its size, which are kept.
TEST(Images, PartsThatChangeShowInSmallPictures) {
  // An odd side doesn't halve evenly, and the changed strip starts at an odd column, so its edges
  // fall inside pixels of the smaller copies.
  constexpr int kSide = 301, kLeft = 37, kTop = 90, kWidth = 5, kHeight = 180;
  std::vector<uint8_t> pixels(4 * kSide * kSide, 255);
  const int changed = CreateImage(kSide, kSide, pixels.data(), true);
  const auto draw = [](int id) {
    return Painted(64, 64, [=](Canvas& g) { g.FillWithImage({0, 0, 64, 64}, id, 9, 0, 50, 50); });
  };
  // Painting once before the change lets the smaller copies come into being, so the update has to
  // refresh them.
  const TestImage before = draw(changed);
  for (int y = kTop; y < kTop + kHeight; ++y) {
    for (int x = kLeft; x < kLeft + kWidth; ++x) pixels[size_t(4 * (y * kSide + x))] = 0;
  }
  // Points at the strip's first pixel within the full picture; the last argument is the row length
  // in pixels, not bytes.
  UpdateImage(changed, kLeft, kTop, kWidth, kHeight, &pixels[4 * (kTop * kSide + kLeft)], kSide);
  // A picture made afresh from the same pixels has no old copies, so it shows what the updated one
  // must look like.
  const int made = CreateImage(kSide, kSide, pixels.data(), true);
  EXPECT_EQ(draw(changed).pixels, draw(made).pixels);
  EXPECT_NE(draw(changed).pixels, before.pixels);
  DeleteImage(changed);
  DeleteImage(made);
}

TEST(Images, RefusesPartsOutside) {
  const auto pixels = Pixels({kRed, kRed, kRed, kRed});
  const int id = CreateImage(2, 2, pixels.data(), false);
  // In a 2 by 2 picture these start before it, run past its right or lower edge, start at its
  // edge, or are empty. In the last, 1 + 2147483647 would overflow an int, so the check can't
  // simply add x and width.
  for (const auto& [x, y, w, h] : {std::array{-1, 0, 1, 1},
                                   {0, 0, 3, 1},
                                   {1, 1, 1, 2},
                                   {2, 0, 1, 1},
                                   {0, 0, 0, 1},
                                   {1, 0, 2147483647, 1}})
    EXPECT_FALSE(UpdateImage(id, x, y, w, h, pixels.data(), w)) << x << y << w << h;
  EXPECT_EQ(CreateImage(0, 5, pixels.data(), false), -1);
  EXPECT_EQ(CreateImage(100'000, 100'000, pixels.data(), false), -1);
  DeleteImage(id);
}

// Fine stripes become grey when a picture is painted much smaller, not one of the stripes.
TEST(Images, ShrinkSmoothly) {
  std::vector<uint8_t> stripes;
  // Two white columns, then two black ones. As 256 divides by 4, the pattern lines up from row to
  // row; the next loop makes each pixel opaque.
  for (int i = 0; i < 256 * 256; ++i) stripes.insert(stripes.end(), 4, i % 4 < 2 ? 255 : 0);
  for (size_t i = 3; i < stripes.size(); i += 4) stripes[i] = 255;
  const int id = CreateImage(256, 256, stripes.data(), false);
  const TestImage image = Painted(32, 32, [&](Canvas& g) {
    g.FillWithImage({0, 0, 32, 32}, id, 0, 0, 32, 32);
  });
  // Each painted pixel spans eight columns, four white and four black, and their mean is 127.5.
  for (int x = 0; x < 32; ++x) EXPECT_NEAR(image.At(x, 16) & 255, 128, 2) << x;
  DeleteImage(id);
}
