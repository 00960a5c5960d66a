/*
 * Measures texts and paints them white on black, to check that widths hold at several scales, that
 * the ink lies where the measuring says, and that something fitting stands in for fonts and
 * characters that are not at hand. Text paints a string into an image of 120 x 24 units, which the
 * tests compare with others or search for lit pixels.
 */
#include "framework/graphics/Fonts.h"

#include <gtest/gtest.h>

#include <set>

#include "support/Painted.h"

using namespace iplug::igraphics;

namespace {

TestImage Text(const std::string& text, float scale = 1) {
  const IText style{.size = 20, .colour = IColor::Opaque(255, 255, 255), .align = Align::Left};
  return Painted(
      120, 24,
      [&](Canvas& g) {
        g.DrawText(style, text, {2, 2, 118, 22});
      },
      scale);
}

int LitPixels(const TestImage& image) {
  int lit = 0;
  for (const uint32_t pixel : image.pixels) lit += pixel != 0xFF000000;
  return lit;
}

}  // namespace

TEST(Fonts, WidthIsTheSameAtEveryScale) {
  Canvas canvas(1);
  for (const float scale : {0.5f, 1.0f, 2.0f}) {
    canvas.SetSurface(100, 100, scale, 1);
    const TextSize size = canvas.MeasureText({.size = 13, .font = "Roboto-Bold"}, "REC");
    EXPECT_NEAR(size.width, 20.6, 0.05);
    EXPECT_EQ(size.height, 13);
  }
}

TEST(Fonts, DrawnTextIsAsWideAsMeasured) {
  const std::string text = "HHHH";  // straight sides: the ink nearly fills the width
  const IText style{.size = 20, .colour = IColor::Opaque(255, 255, 255), .align = Align::Right};
  const float width = Canvas(1).MeasureText(style, text).width;
  for (const float scale : {0.5f, 1.0f, 3.0f}) {
    const TestImage image = Painted(
        120, 24,
        [&](Canvas& g) {
          g.DrawText(style, text, {0, 0, 110, 24});
        },
        scale);
    // If no pixel were lit, first would stay at the width and last at 0, and both checks below
    // would fail.
    int first = image.width, last = 0;
    for (int y = 0; y < image.height; ++y) {
      for (int x = 0; x < image.width; ++x) {
        // Below 128 less than about half of the pixel is covered, and it counts as outside of the
        // ink.
        if ((image.At(x, y) & 255) < 128) continue;
        first = std::min(first, x);
        last = std::max(last, x + 1);
      }
    }
    EXPECT_NEAR(float(first) / scale, 110 - width, 3);
    EXPECT_NEAR(float(last) / scale, 110, 3);
  }
}

TEST(Fonts, CharactersThatRobotoLacksComeFromTheSystem) {
  std::set<std::vector<uint32_t>> pictures;
  for (const char* text : {"●", "…", "Ж", "•", "—", "\uFFFD", "\uE123"}) {
    const TestImage image = Text(text);
    EXPECT_GT(LitPixels(image), 3) << text;
    // The set keeps equal images once, so 7 entries mean that no two characters look alike.
    pictures.insert(image.pixels);
  }
  EXPECT_EQ(pictures.size(), 7u) << "some look alike: a character is missing";
}

TEST(Fonts, BrokenUtf8ShowsReplacementCharacters) {
  // 0xFF can never begin a character, and 0xC3 wants a second byte that does not come. The literal
  // is split because a b right after \xFF would be read as a hex digit.
  EXPECT_EQ(CompareImages(Text("a\uFFFDb\uFFFD"),
                          Text("a\xFF"
                               "b\xC3"),
                          "utf8"),
            "");
}

TEST(Fonts, UnknownFontIsRobotoRegular) {
  const float regular = Canvas(1).MeasureText({.font = "Roboto-Regular"}, "Attack").width;
  EXPECT_EQ(Canvas(1).MeasureText({.font = "Arial"}, "Attack").width, regular);
  // If bold were as wide as regular, the line above would prove nothing.
  EXPECT_NE(Canvas(1).MeasureText({.font = "Roboto-Bold"}, "Attack").width, regular);
}

TEST(Fonts, ThousandsOfTextsAreForgottenAndFoundAgain) {
  const float width = Canvas(1).MeasureText({}, "Item 7").width;
  // The second round asks for each text again after 19,999 others.
  for (int round = 0; round < 2; ++round)
    for (int i = 0; i < 20000; ++i) FindRun("Roboto-Regular", "Item " + std::to_string(i));
  EXPECT_EQ(Canvas(1).MeasureText({}, "Item 7").width, width);
}
