#include "ui/kit/Wordmark.h"

#include <algorithm>
#include <charconv>

#include "ui/kit/EditorStyles.h"

namespace zarvine {

namespace {

// Strokes in units of the letters' height: M moves, L draws a line, C a curve with two handles.
struct Letter {
  char name;
  float width;
  std::string_view strokes;
};
constexpr Letter kLetters[] = {
    {'A', 0.8f, "M0 1 L.4 0 L.8 1"},
    {'D', 0.72f, "M0 0 L0 1 L.24 1 C.56 1 .72 .78 .72 .5 C.72 .22 .56 0 .24 0 L0 0"},
    {'E', 0.6f, "M.6 0 L0 0 M.54 .5 L0 .5 M.6 1 L0 1"},
    {'I', 0, "M0 0 L0 1"},
    {'N', 0.7f, "M0 1 L0 0 L.7 1 L.7 0"},
    {'Q', 0.96f,
     "M.48 0 C.75 0 .96 .22 .96 .5 C.96 .78 .75 1 .48 1 C.21 1 0 .78 0 .5 C0 .22 .21 0 .48 0 "
     "M.6 .66 L.94 1"},
    {'R', 0.66f, "M0 1 L0 0 L.36 0 C.72 0 .72 .56 .36 .56 L0 .56 M.34 .56 L.66 1"},
    {'U', 0.7f, "M0 0 L0 .62 C0 1.13 .7 1.13 .7 .62 L.7 0"},
    {'V', 0.8f, "M0 0 L.4 1 L.8 0"},
    {'Y', 0.76f, "M0 0 L.38 .5 L.76 0 M.38 .5 L.38 1"},
    {'Z', 0.7f, "M0 0 L.7 0 L0 1 L.7 1"},
};
constexpr float kGap = 0.34f, kStroke = 0.13f;

const Letter& Find(char name) {
  const Letter* found = std::find_if(std::begin(kLetters), std::end(kLetters),
                                     [&](const Letter& letter) { return letter.name == name; });
  return found == std::end(kLetters) ? kLetters[0] : *found;
}

void AddStrokes(IGraphics& g, std::string_view strokes, float x, float y, float size) {
  float at[6];
  while (!strokes.empty()) {
    const char pen = strokes[0];
    strokes.remove_prefix(1);
    const int numbers = pen == 'C' ? 6 : 2;
    for (int i = 0; i < numbers; ++i) {
      strokes.remove_prefix(std::min(strokes.find_first_not_of(' '), strokes.size()));
      const auto read = std::from_chars(strokes.begin(), strokes.end(), at[i]);
      strokes.remove_prefix(size_t(read.ptr - strokes.begin()));
      at[i] = (i % 2 ? y : x) + at[i] * size;
    }
    strokes.remove_prefix(std::min(strokes.find_first_not_of(' '), strokes.size()));
    if (pen == 'M') g.PathMoveTo(at[0], at[1]);
    if (pen == 'L') g.PathLineTo(at[0], at[1]);
    if (pen == 'C') g.PathCubicTo(at[0], at[1], at[2], at[3], at[4], at[5]);
  }
}

}  // namespace

IRECT DrawWordmark(IGraphics& g, const IRECT& r, std::string_view word, const IColor& colour) {
  float width = kStroke - kGap;
  for (const char name : word) width += Find(name).width + kGap;
  const float size = std::min(r.Width() / width, r.Height() / (1 + kStroke));
  float x = r.CentreX() - (width - kStroke) * size / 2;
  const float left = x, top = r.CentreY() - size / 2;
  for (const char name : word) {
    const Letter& letter = Find(name);
    AddStrokes(g, letter.strokes, x, top, size);
    x += (letter.width + kGap) * size;
  }
  g.PathStroke(colour, kStroke * size, {.cap = LineCap::Round, .join = LineJoin::Round});
  return {left, top, x - kGap * size, top + size};
}

void DrawMakerSign(IGraphics& g, const IRECT& r) {
  const float size = std::min(r.Width(), r.Height()), radius = 0.4f * size, line = 0.05f * size;
  const float x = r.CentreX(), y = r.CentreY();
  const StrokeStyle round{.cap = LineCap::Round, .join = LineJoin::Round};
  g.DrawCircle(kAccentColour, x, y, radius, line);
  g.PathMoveTo(x + 0.5f * radius, y + 0.5f * radius);
  g.PathLineTo(x + 0.98f * radius, y + 0.98f * radius);
  g.PathStroke(kAccentColour, line, round);
  const float step = 0.27f * radius, height = 0.6f * radius;
  g.PathMoveTo(x - 2 * step, y);
  g.PathCubicTo(x - 1.4f * step, y - height, x - 0.6f * step, y - height, x, y);
  g.PathCubicTo(x + 0.6f * step, y + height, x + 1.4f * step, y + height, x + 2 * step, y);
  g.PathStroke(kPinkColour, line, round);
}

}  // namespace zarvine
