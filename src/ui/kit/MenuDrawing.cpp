// How the popup menu paints its panels and cells.

#include <algorithm>

#include "ui/kit/EditorStyles.h"
#include "ui/kit/IPopupMenuControl.h"
#include "ui/kit/MenuLabel.h"

namespace zarvine {

namespace {

struct BadgeColours {
  IColor fill, outline;
};
const BadgeColours kVideoBadge{{255, 240, 185, 45}, {255, 255, 220, 85}};
const BadgeColours kPictureBadge{{255, 0, 190, 235}, {255, 100, 230, 255}};
// MeasureMenuCell reserves room for these widths with constants of its own: 22 for a badge is 16 +
// 6. Change both together.
constexpr float kBadgeWidth = 16, kTallestBadge = 14, kBadgeGap = 6;
constexpr float kIconWidth = 62;

void DrawBadge(IGraphics& g, const IRECT& r, char letter, float weight) {
  const BadgeColours& colours = letter == 'V' ? kVideoBadge : kPictureBadge;
  g.FillRoundRect(colours.fill, r, 2.5f, weight);
  g.DrawRoundRect(colours.outline, r, 2.5f, 1, weight);
  g.DrawText(Bold(10, IColor::Opaque(20, 20, 20)), std::string(1, letter), r, weight);
}

}  // namespace

// Paints the shown panels in list order, so a sub-menu lies over its parent.
void IPopupMenuControl::Draw(IGraphics& g) {
  for (int i = 0; i < int(mPanels.size()); ++i) {
    const MenuPanel& panel = mPanels[size_t(i)];
    if (!panel.shown) continue;
    g.DrawDropShadow(panel.target.Grow(-style.shadowSize), panel.target, 2, style.cornerRadius, 10,
                     panel.weight);
    g.FillRoundRect(style.panelBackgroundColor, panel.rect, style.cornerRadius, panel.weight);
    for (int cell = 0; cell < int(panel.cells.size()); ++cell) {
      const bool hovered = i == mActive && cell == mHovered;
      // The cell that led to an open sub-menu stays lit while the pointer is on another panel.
      DrawCell(g, panel, cell, hovered || cell == panel.highlighted);
    }
  }
}

// Draws a cell as a separator, a scroll arrow or an item. The kind is looked up at each call,
// because scrolling puts other items into the same cell.
void IPopupMenuControl::DrawCell(IGraphics& g, const MenuPanel& panel, int index, bool selected) {
  const IRECT& cell = panel.cells[size_t(index)];
  const IPopupMenu::Item* item = panel.ItemAt(index);
  if (item && item->IsSeparator()) {
    // A scrolling panel gives separators full-height cells, so the line is centred: in a cell from
    // 100 to 120, a height of 2 covers 109 to 111.
    const float height = std::min(cell.Height(), style.separatorHeight);
    const float top = cell.CentreY() - height / 2;
    // This fill takes no weight and would stand out on a faint panel, so it waits. The line needs
    // a style.opacity above 0.9 to appear.
    if (panel.weight > 0.9f) g.FillRect(style.separatorColor, {cell.L, top, cell.R, top + height});
    return;
  }
  const bool up = panel.IsUpArrow(index), down = panel.IsDownArrow(index);
  if (!item && !up && !down) return;
  // Widened by the padding, the bar of a single-column panel reaches both edges of the background.
  if (selected) g.FillRect(style.highlightColor, cell.Grow(style.panelPadding, 0), panel.weight);
  const IColor& colour = selected ? style.highlightedTextColor : style.textColor;

  if (!item) {
    const float half = 0.3f * cell.Height();
    // The sign of `tip` turns the triangle over: the base lies as far on the other side of the
    // centre.
    const float x = cell.CentreX(), y = cell.CentreY(), tip = up ? -half : half;
    g.FillTriangle(colour, x, y + tip, x - half, y - tip, x + half, y - tip, panel.weight);
    return;
  }
  DrawCellText(g, cell, *item,
               selected             ? style.highlightedTextColor
               : item->IsDisabled() ? style.disabledTextColor
                                    : style.textColor,
               panel.weight);
  if (item->IsChecked()) {
    const float x = cell.L + 5, y = cell.CentreY();
    g.FillRoundRect(colour, {x - 2.5f, y - 2.5f, x + 2.5f, y + 2.5f}, 2, panel.weight);
  }
  if (item->subMenu) {
    const float half = cell.Height() / 4, y = cell.CentreY();
    // The arrow points to the side where sub-menus open, its tip halfway into the padding.
    const float tip =
        mSubMenusOpenRight ? cell.R + style.panelPadding / 2 : cell.L - style.panelPadding / 2;
    const float base = mSubMenusOpenRight ? tip - 2 * half : tip + 2 * half;
    g.FillTriangle(colour, tip, y, base, y - half, base, y + half, panel.weight);
  }
}

void IPopupMenuControl::DrawCellText(IGraphics& g, const IRECT& cell, const IPopupMenu::Item& item,
                                     const IColor& colour, float weight) {
  const MenuLabel label(item);
  // The tick column stays free for unchecked items too, so that all labels begin at the same
  // distance from their cell's edge. Icon and badge then each take their part of `area`, and the
  // label gets what is left.
  IRECT area{cell.L + style.tickSize + style.textPadding, cell.T, cell.R - style.textPadding,
             cell.B};
  if (label.lfoShape >= 0) {
    const IRECT icon{area.R - kIconWidth, cell.T + 2, area.R, cell.B - 2};
    DrawLfoShapeIcon(g, icon, label.lfoShape, colour, weight);
    area.R = icon.L - style.textPadding;
  }
  if (label.badge) {
    const float half = std::min(cell.Height() - 6, kTallestBadge) / 2, y = cell.CentreY();
    DrawBadge(g, {area.L, y - half, area.L + kBadgeWidth, y + half}, label.badge, weight);
    area.L += kBadgeWidth + kBadgeGap;
  }
  // A copy, since the style is shared by all cells and only colour and alignment differ here.
  IText text = style.text;
  text.colour = colour;
  text.align = Align::Left;
  text.valign = VAlign::Middle;
  g.DrawText(text, label.text, area, weight);
}

}  // namespace zarvine
