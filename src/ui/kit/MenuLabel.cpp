/*
 * Decides what a menu cell shows of an item and draws the pictures of LFO shapes. A MenuLabel
 * turns a prefix into a badge, shortens the text and finds the shape's index, which the menu hands
 * to DrawLfoShapeIcon. The menu builds the label anew for measuring and for drawing, so both work
 * with the same shortened text.
 */
#include "ui/kit/MenuLabel.h"

#include <cmath>
#include <cstdint>
#include <numbers>

#include "dsp/Slots.h"
#include "framework/os/Text.h"

namespace zarvine {

namespace {

constexpr int kLongestLabel = 30;  // characters
constexpr int kBadgePrefix = 4;    // "[V] "

// Depends on i alone, so the random shapes look the same at each redraw. The + 1 keeps index 0
// from giving 0.
uint32_t Scrambled(int i) {
  const uint32_t h = uint32_t(i + 1) * 2654435761u;
  return h ^ (h >> 16);
}

// Height of an LFO shape at u = 0..1 of its cycle, -1..1. `point` counts the drawn points.
float ShapeAt(int shape, float u, int point) {
  constexpr float pi = std::numbers::pi_v<float>;
  switch (shape) {
    case kLfoCustom:
      return (0.35f * std::sin(6 * pi * u) + 0.55f) * std::sin(2 * pi * u);
    case kLfoNoise:
      return float(2.0 * Scrambled(point) / 4294967296.0 - 1);
    case kLfoRandomSquare:
      // Five points share a level, so the 29 points of an icon make six steps, the last one point
      // shorter.
      return Scrambled(point / 5) & 1 ? 1.f : -1.f;
    default:
      return float(LfoShapeValue(shape, 0, double(u)));
  }
}

}  // namespace

// Counts characters but cuts at a byte position. With n = 30, a text of 31 characters keeps 27 and
// gains the dots. n must be at least 3.
std::string TruncateLabel(const std::string& text, int n) {
  size_t cut = 0;  // where the first n - 3 characters end
  int characters = 0;
  for (std::string_view rest = text; !rest.empty(); TakeCharacter(rest)) {
    if (characters++ == n - 3) cut = text.size() - rest.size();
  }
  return characters <= n ? text : text.substr(0, cut) + "...";
}

MenuLabel::MenuLabel(const IPopupMenu::Item& item) : lfoShape(LfoShapeIconIndex(item)) {
  if (item.text.starts_with("[V] ") || item.text.starts_with("[I] ")) {
    badge = item.text[1];
    text = TruncateLabel(item.text.substr(kBadgePrefix), kLongestLabel - 2);
  } else {
    text = TruncateLabel(item.text, kLongestLabel);
  }
}

int LfoShapeIconIndex(const IPopupMenu::Item& item) {
  if (item.subMenu || item.IsTitle() || item.IsSeparator()) return -1;
  if (item.tag == kWaveSample && item.text == "Sample") return kSampleIcon;
  // IsLfoShape must come first: it guards the index into the table. The name has to match as well,
  // so a tag that merely equals a shape's number gets no icon.
  const bool named =
      IsLfoShape(item.tag) && (item.text == kLfoShapeRows[item.tag].name ||
                               (item.tag == kLfoTriangle && item.text == "Triangle"));
  return named ? item.tag : -1;
}

void DrawLfoShapeIcon(IGraphics& g, const IRECT& r, int shape, const IColor& colour, float weight) {
  constexpr int kPoints = 29;
  const IRECT frame = r.Grow(-3);
  g.DrawRect(colour.WithAlpha(40), frame, 1, weight);
  const float amplitude = 0.34f * frame.Height(), middle = frame.CentreY();
  const auto shareAt = [](int i) { return float(i) / (kPoints - 1); };
  const auto xAt = [&](int i) { return frame.L + frame.Width() * shareAt(i); };
  g.PathClear();
  if (shape == kSampleIcon) {
    const auto extent = [&](int i) {
      const float u = shareAt(i);
      // The last factor is 0 at both ends, which closes the outline to a point there.
      return amplitude * (0.55f * std::sin(31.4159f * u) * std::sin(12.566f * u) + 0.45f) *
             std::sin(std::numbers::pi_v<float> * u);
    };
    g.PathMoveTo(frame.L, middle);
    for (int i = 0; i < kPoints; ++i) g.PathLineTo(xAt(i), middle - extent(i));
    // Returns along the lower edge, so that both edges form one closed area.
    for (int i = kPoints; i-- > 0;) g.PathLineTo(xAt(i), middle + extent(i));
    g.PathClose();
    g.PathFill(colour.WithAlpha(140), FillRule::NonZero, weight);
    return;
  }
  for (int i = 0; i < kPoints; ++i) {
    const float y = middle - amplitude * ShapeAt(shape, shareAt(i), i);
    if (i == 0) {
      g.PathMoveTo(xAt(i), y);
    } else {
      g.PathLineTo(xAt(i), y);
    }
  }
  g.PathStroke(colour, 2, {}, weight);
}

}  // namespace zarvine
