#include "ui/kit/MenuLabel.h"

#include <cmath>
#include <cstdint>
#include <numbers>

#include "framework/os/Text.h"

namespace zarvine {

namespace {

constexpr int kLongestLabel = 30;  // characters
constexpr int kBadgePrefix = 4;    // "[V] "

constexpr const char* kShapeNames[] = {"Sine",   "Triangle",    "Saw Up",        "Saw Down",
                                       "Square", "Exp Ramp Up", "Exp Ramp Down", "Custom",
                                       "Noise",  "Rnd Square",  "Sample"};
constexpr int kTriangleShape = 1, kSampleShape = 10;

uint32_t Scrambled(int i) {
  const uint32_t h = uint32_t(i + 1) * 2654435761u;
  return h ^ (h >> 16);
}

// Height of an LFO shape at u = 0..1 of its cycle, -1..1. `point` counts the drawn points.
float ShapeAt(int shape, float u, int point) {
  constexpr float pi = std::numbers::pi_v<float>;
  switch (shape) {
    case 0:
      return std::sin(2 * pi * u);
    case kTriangleShape:
      return u < 0.5f ? 4 * u - 1 : 3 - 4 * u;
    case 2:
      return 2 * u - 1;
    case 3:
      return 1 - 2 * u;
    case 4:
      return u < 0.5f ? 1.f : -1.f;
    case 5:
      return 2 * u * u - 1;
    case 6:
      return 2 * (1 - u) * (1 - u) - 1;
    case 7:
      return (0.35f * std::sin(6 * pi * u) + 0.55f) * std::sin(2 * pi * u);
    case 8:
      return float(2.0 * Scrambled(point) / 4294967296.0 - 1);
    default:
      return Scrambled(point / 5) & 1 ? 1.f : -1.f;
  }
}

}  // namespace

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
  if (item.tag < 0 || item.tag >= int(std::size(kShapeNames)) || item.subMenu || item.IsTitle() ||
      item.IsSeparator()) {
    return -1;
  }
  const bool named =
      item.text == kShapeNames[item.tag] || (item.tag == kTriangleShape && item.text == "Tri");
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
  if (shape == kSampleShape) {
    const auto extent = [&](int i) {
      const float u = shareAt(i);
      return amplitude * (0.55f * std::sin(31.4159f * u) * std::sin(12.566f * u) + 0.45f) *
             std::sin(std::numbers::pi_v<float> * u);
    };
    g.PathMoveTo(frame.L, middle);
    for (int i = 0; i < kPoints; ++i) g.PathLineTo(xAt(i), middle - extent(i));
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
