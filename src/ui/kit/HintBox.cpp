/*
 * Computes the size, place and buttons of a text box near a point, and paints the result. A
 * HintLook gives the measures, LayOutHint wraps the text and fixes all rectangles once, and
 * DrawHint only reads them. Scrolling therefore changes nothing but firstLine, and a new text,
 * look or window size needs a new layout.
 */
#include "ui/kit/HintBox.h"

#include <algorithm>
#include <utility>

#include "framework/graphics/WrapText.h"

namespace zarvine {

namespace {

constexpr float kEdge = 5;  // between the box and the window's edge
constexpr float kCorner = 4;

// Shared by measuring and painting, so that wrapped lines come out as wide as they were measured.
IText TextStyle(float size, int alpha = 255) {
  return {.size = size, .colour = {alpha, 230, 230, 230}, .align = Align::Left};
}

void DrawButton(IGraphics& g, const HintLook& look, const IRECT& r, const char* label, int alpha,
                bool enabled = true) {
  const int grey = enabled ? 255 : 127;
  g.FillRoundRect({alpha, 55, 55, 60}, r, kCorner);
  g.DrawText({.size = look.buttonText, .colour = {alpha, grey, grey, grey}}, label, r);
}

}  // namespace

HintLook HintLook::Pointer() {
  return {.padding = 10,
          .footer = 42.5f,
          .lineHeight = 31.25f,
          .textSize = 25,
          .widest = 600,
          .narrowest = 200,
          .buttonText = 17.5f,
          .right = 15,
          .below = 20,
          .above = 10,
          .button = "Disable hints",
          .scrollButtons = false};
}

// With neither a footer nor a least width, the box shrinks to its text.
HintLook HintLook::Plain() {
  HintLook look = Pointer();
  look.footer = look.narrowest = 0;
  look.lineHeight = 25;
  look.textSize = 20;
  look.button = nullptr;
  return look;
}

HintLook HintLook::Help(float unit) {
  return {.padding = 10 * unit,
          .footer = 35 * unit,
          .lineHeight = 27.5f * unit,
          .textSize = 20 * unit,
          .widest = 420 * unit,
          .narrowest = 200 * unit,
          .buttonText = 17.5f * unit,
          .right = 42 * unit,
          .below = 42 * unit,
          .above = 42 * unit,
          .button = "Hide",
          .scrollButtons = true};
}

// The first line stays between 0 and the one that puts the last line at the bottom, so DrawHint
// never indexes past the end. The result tells whether a redraw is needed.
bool HintBox::ScrollBy(int count) {
  const int line = std::clamp(firstLine + count, 0, std::max(LastFirstLine(), 0));
  return std::exchange(firstLine, line) != line;
}

HintBox LayOutHint(const IGraphics& graphics, const HintLook& look, const std::string& text,
                   float x, float y, float top, float bottom) {
  HintBox box;
  box.look = look;
  const IText style = TextStyle(look.textSize);
  const float widest = std::min(look.widest, float(graphics.Width()) - 2 * kEdge);
  const float margins = 2 * look.padding;
  // In a very narrow window the margins could eat the whole width; the wrapping still gets a
  // positive one.
  box.lines = WrapText(graphics, style, text, std::max(widest - margins, 1.0f));

  float width = look.narrowest;
  for (const std::string& line : box.lines) {
    width = std::max(width, graphics.MeasureText(style, line).width + margins);
  }
  // Needed again because the least width of a look may exceed the window.
  width = std::min(width, float(graphics.Width()) - 2 * kEdge);
  const float room = bottom - top - margins - look.footer;
  // At least one line is shown, however little room there is. With the pointer's look and a range
  // from 5 to 595, 527.5 units remain for text, which at 31.25 each makes 16 lines. The text must
  // yield a line, since std::clamp needs an upper bound of at least 1.
  box.shownLines = std::clamp(int(room / look.lineHeight), 1, int(box.lines.size()));
  const float height = float(box.shownLines) * look.lineHeight + margins + look.footer;

  float left = x + look.right, upper = y + look.below;
  const float rightmost = float(graphics.Width()) - kEdge;
  // The box prefers the right and lower side of the point and flips to the other side if it would
  // leave the window or the range.
  if (left + width > rightmost) left = x - width - look.right;
  if (upper + height > bottom) upper = y - height - look.above;
  // After a flip the box may still stick out. Left and upper edge are applied last and win, so the
  // beginning of the text stays visible.
  left = std::max(std::min(left, rightmost - width), kEdge);
  upper = std::max(std::min(upper, bottom - height), top);
  box.rect = {left, upper, left + width, upper + height};

  if (!look.button) return box;
  const IRECT inner = box.rect.Grow(-look.padding);
  // The 4 units keep the button clear of the last line.
  const IRECT footer{inner.L, inner.B - look.footer + 4, inner.R, inner.B};
  box.hide = footer;
  if (!look.scrollButtons) return box;
  // Recovers the factor given to Help, whose padding is 10 times that.
  const float unit = look.padding / 10;
  const float hideWidth = std::min(footer.Width(), 72.5f * unit);
  box.hide.L = footer.R - hideWidth;
  if (box.LastFirstLine() == 0) return box;
  // Up and Down share what Hide leaves, less two gaps of 4. At unit 1, a box 200 wide has 180
  // inside, and each button gets (180 - 72.5 - 8) / 2 = 49.75.
  const float button = std::clamp((footer.Width() - hideWidth - 8 * unit) / 2, 0.0f, 50 * unit);
  box.up = {footer.L, footer.T, footer.L + button, footer.B};
  box.down = box.up.Move(button + 4 * unit, 0);
  return box;
}

void DrawHint(IGraphics& g, const HintBox& box, float alpha) {
  const int a = int(std::clamp(alpha, 0.0f, 1.0f) * 255);
  const HintLook& look = box.look;
  g.FillRect({a, 30, 30, 30}, box.rect);
  g.DrawRect({a, 120, 120, 120}, box.rect, 2);
  IRECT line = box.rect.Grow(-look.padding);
  line.B = line.T + look.lineHeight;
  for (int i = 0; i < box.shownLines; ++i) {
    g.DrawText(TextStyle(look.textSize, a), box.lines[size_t(box.firstLine + i)], line);
    line = line.Move(0, look.lineHeight);
  }
  if (look.button) DrawButton(g, look, box.hide, look.button, a);
  // Absent buttons mean that the whole text fits or that the look has none.
  if (box.up.IsAbsent()) return;
  DrawButton(g, look, box.up, "Up", a, box.firstLine > 0);
  DrawButton(g, look, box.down, "Down", a, box.firstLine < box.LastFirstLine());
}

}  // namespace zarvine
