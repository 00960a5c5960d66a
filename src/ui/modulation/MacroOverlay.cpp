#include "ui/modulation/MacroOverlay.h"

#include <algorithm>

#include "plugin/Zarvine.h"
#include "ui/shell/ControlTags.h"
#include "ui/shell/Editor.h"

namespace zarvine {

namespace {

// Columns and height by the window's width.
struct Grid {
  float leastWidth;
  int columns;
  float height;
};
constexpr Grid kGrids[] = {{680, 8, 80}, {360, 4, 138}, {0, 2, 260}};

constexpr int kParts[] = {kTagMacroPanelKnob, kTagMacroPanelLink, kTagMacroPanelLabel,
                          kTagMacroPanelCompanion};

}  // namespace

MacroOverlay::MacroOverlay(const IRECT& r) : DockedPanel(r) {}

void MacroOverlay::Hide(bool hide) {
  IControl::Hide(hide);
  if (!GetUI()) return;
  for (const int part : kParts) {
    for (int macro = 0; macro < kMacros; ++macro) {
      if (IControl* control = GetUI()->GetControlWithTag(part + macro)) control->Hide(hide);
    }
  }
}

std::string MacroOverlay::HintTextAt(float x, float y) const {
  return CloseBox().Contains(x, y) ? "Hide Macros: Close the macro control panel." : "";
}

void MacroOverlay::OnResize() {
  if (!GetUI()) return;
  const float width = float(GetUI()->Width()), top = EditorOf(*this).Metrics().GetTopPanelHeight();
  const Grid& grid = *std::find_if(std::begin(kGrids), std::end(kGrids) - 1,
                                   [width](const Grid& g) { return width >= g.leastWidth; });
  Place({0, top, width, top + grid.height});
  const int rows = kMacros / grid.columns;
  constexpr float kCross = 24;  // that closes the panel
  const float cellWidth = (width - 2 * kEdge - kCross) / float(grid.columns);
  const float cellHeight = (grid.height - 2 * kEdge) / float(rows);
  for (int macro = 0; macro < kMacros; ++macro) {
    const float x = kEdge + cellWidth * float(macro % grid.columns);
    const float y = top + kEdge + cellHeight * float(macro / grid.columns);
    PlaceMacro(macro, {x, y, x + cellWidth, y + cellHeight}, rows == 1);
  }
}

void MacroOverlay::PlaceMacro(int macro, const IRECT& cell, bool oneRow) {
  const auto place = [&](int tag, const IRECT& r) {
    if (IControl* control = GetUI()->GetControlWithTag(tag + macro)) PlaceInside(*control, r);
  };
  constexpr float kHandle = 15, kGap = 2, kRing = 21;  // handle, knob, and the ring of its links
  const float labelHeight = oneRow ? 20 : 18, room = cell.Height() - labelHeight - 5;
  const float beside = kHandle + kGap + kRing;
  const float size = std::clamp(std::min(cell.Width() - beside - 2 * kGap, room),
                                oneRow ? 36.0f : 32.0f, oneRow ? 52.0f : 44.0f);
  const float left = std::max(cell.L + kGap, cell.CentreX() - (size + beside) / 2);
  const float x = left + kHandle + kGap, y = cell.T + std::max(0.4f * (room - size), 2.0f);
  const IRECT knob{x, y, x + size, y + size};
  place(kTagMacroPanelKnob, knob);
  const float middle = knob.CentreY() - kHandle / 2;
  place(kTagMacroPanelLink, {left, middle, left + kHandle, middle + kHandle});
  const float half = std::max(44.0f, size + 16) / 2;
  place(kTagMacroPanelLabel, {std::max(knob.CentreX() - half, cell.L + 1), knob.B + 1,
                              std::min(knob.CentreX() + half, cell.R - 1),
                              std::min(knob.B + 1 + labelHeight, cell.B - 1)});
  place(kTagMacroPanelCompanion, {knob.R - 2, knob.T - 2, knob.R - 1, knob.T + 22});
}

}  // namespace zarvine
