// Where the popup menu puts its panels: the root at its anchor, sub-menus beside their item.

#include <algorithm>

#include "ui/kit/IPopupMenuControl.h"
#include "ui/kit/MenuLabel.h"

namespace zarvine {

// Finds one size for all cells of a menu: the widest label with its badge and icon, and the
// tallest text. It measures each item's text, so the cost grows with the menu.
CellSize IPopupMenuControl::MeasureMenuCell(const IPopupMenu& menu) const {
  constexpr float kBadgeRoom = 22, kIconRoom = 72;
  CellSize cell;
  for (int i = 0; i < menu.Count(); ++i) {
    const MenuLabel label(menu.GetItem(i));
    const TextSize text = GetUI()->MeasureText(style.text, label.text);
    const float extra = (label.badge ? kBadgeRoom : 0) + (label.lfoShape >= 0 ? kIconRoom : 0);
    cell.width = std::max(cell.width, text.width + extra);
    cell.height = std::max(cell.height, text.height);
  }
  cell.width += style.tickSize + 2 * style.textPadding + style.arrowRoom;
  return cell;
}

float IPopupMenuControl::ContentHeight(const IPopupMenu& menu, CellSize cell) const {
  // Height as a single column, without padding: two cells of 20 and a separator of 2 with gaps of
  // 2 make 46.
  float height = style.cellGap * float(menu.Count() - 1);
  for (int i = 0; i < menu.Count(); ++i) {
    height += menu.GetItem(i).IsSeparator() ? style.separatorHeight : cell.height;
  }
  return height;
}

// Tries places in turn, each later rule overriding the ones before. The flags set on the way also
// steer OpenSubMenu, so the root has to be placed first.
void IPopupMenuControl::PlaceRoot(IPopupMenu& menu, const IRECT& anchor) {
  const CellSize cell = MeasureMenuCell(menu);
  const float width = cell.width, height = ContentHeight(menu, cell);
  const IRECT& area = options.allowedArea;
  const float shadow = style.shadowSize, textSize = style.text.size;
  // For a menu taller than the area the maximum would fall below the minimum, which std::clamp
  // doesn't allow; raising it keeps the menu's top in sight.
  const float topMin = area.T + shadow, topMax = std::max(area.B - height - 2 * shadow, topMin);
  const float leftMin = area.L + shadow, leftMax = std::max(area.R - width - 2 * shadow, leftMin);
  const float centreX = anchor.CentreX(), centreY = anchor.CentreY();
  const bool low = centreY > area.CentreY(), right = centreX > area.CentreX();
  const float centred = centreX - width / 2;
  const float above = anchor.T - height - shadow, below = anchor.B;

  // Beside the anchor; where that has no room, below or above it.
  const float besideX = right ? anchor.L - width - shadow : anchor.R;
  float x = besideX, y = low ? centreY - height + textSize : centreY - textSize;
  mRootIsAboveAnchor = false;
  const bool outsideX = x <= leftMin || x > leftMax;
  if (!low && (y <= topMin || outsideX)) {
    // If the menu must be pushed up from below the anchor, it goes beside it, since centred it
    // would cover the anchor.
    x = below > topMax ? besideX : centred;
    y = std::min(below, topMax);
  } else if (low && (y > topMax || outsideX)) {
    mRootIsAboveAnchor = above > topMin;
    x = mRootIsAboveAnchor ? centred : besideX;
    y = std::max(above, topMin);
  }
  // Wins over the places above whenever the whole height fits under the anchor.
  if (options.preferBelowAnchor && below <= topMax) {
    x = centred;
    y = below;
    mRootIsAboveAnchor = false;
  }
  // A root with sub-menus goes to the side of the anchor with more height, whatever was chosen
  // before. Its sub-menus open away from the nearer side edge, to the left for an anchor in the
  // right half.
  if (menu.HasSubMenus()) {
    mSubMenusOpenRight = !right;
    mRootIsAboveAnchor = area.B - anchor.B < anchor.T - area.T;
    x = centred;
    y = mRootIsAboveAnchor ? above : below;
  }
  mPanels.push_back(LayOutPanel(style, options, menu, cell, std::clamp(x, leftMin, leftMax),
                                std::clamp(y, topMin, topMax), -1));
}

// Shows the sub-menu of a cell and hides all panels but it and its ancestors. `from` must name a
// cell whose item has a sub-menu, as neither is checked.
void IPopupMenuControl::OpenSubMenu(PanelCell from) {
  // This reference may dangle after the push_back below, so don't use it from there on.
  const MenuPanel& parent = mPanels[size_t(from.panel)];
  const IRECT cell = parent.cells[size_t(from.cell)];
  IPopupMenu& menu = *parent.menu->GetItem(parent.CellToItemIndex(from.cell)).subMenu;
  int index = 0;
  while (index < int(mPanels.size()) && mPanels[size_t(index)].menu != &menu) ++index;
  if (index < int(mPanels.size()) && mPanels[size_t(index)].shown) {
    HideSubMenusOf(index);  // the pointer came back to its item; measuring long menus takes time
    return;
  }
  const CellSize size = MeasureMenuCell(menu);
  const float width = size.width, height = ContentHeight(menu, size);
  const IRECT& area = options.allowedArea;
  const float shadow = style.shadowSize, padding = style.panelPadding;

  const float topMin = area.T + shadow, leftMin = area.L + shadow;
  const float topMax = std::max(area.B - height - 2 * shadow, topMin);
  // Not raised to leftMin yet, since the test for room on the right needs the true limit; the
  // clamp below does it.
  const float leftMax = area.R - width - 2 * shadow;
  // Under a root above its anchor, sub-menus grow upwards from their item; otherwise their first
  // cell is level with it.
  const float y = mRootIsAboveAnchor ? cell.T - padding / 2 - height + 2 * style.cellGap + shadow
                                     : cell.T - padding;
  const float rightX = cell.R + padding, leftX = cell.L - padding - width - shadow;
  const bool fitsRight = rightX <= leftMax, fitsLeft = leftX >= leftMin;
  // The preferred side is kept if it has room, and also if neither side has.
  const bool toRight = mSubMenusOpenRight ? fitsRight || !fitsLeft : fitsRight && !fitsLeft;
  const float x = std::clamp(toRight ? rightX : leftX, leftMin, std::max(leftMax, leftMin));

  MenuPanel panel =
      LayOutPanel(style, options, menu, size, x, std::clamp(y, topMin, topMax), from.panel);
  if (index == int(mPanels.size())) {
    mPanels.push_back(std::move(panel));
  } else {
    // A sub-menu that opens again keeps its scroll position, which must be read before the old
    // panel is overwritten.
    panel.offset = mPanels[size_t(index)].offset;
    mPanels[size_t(index)] = std::move(panel);
  }
  for (MenuPanel& other : mPanels) other.shown = false;
  // Follows the parents up to the root, whose parent of -1 ends the loop.
  for (int i = index; i >= 0; i = mPanels[size_t(i)].parent) {
    mPanels[size_t(i)].shown = true;
    mPanels[size_t(i)].weight = style.opacity;
  }
}

void IPopupMenuControl::HideSubMenusOf(int panel) {
  // Parents stand before their sub-menus, so one pass reaches all generations.
  std::vector<bool> below(mPanels.size());
  for (size_t i = 0; i < mPanels.size(); ++i) {
    const int parent = mPanels[i].parent;
    // With parents -1, 0, 1, 0 and panel 0, entries 1, 2 and 3 are hidden; the panel itself stays
    // as it is.
    below[i] = parent == panel || (parent >= 0 && below[size_t(parent)]);
    if (below[i]) mPanels[i].shown = false;
  }
}

// Has to run after panels are shown, hidden or replaced. Hidden panels stay in the list for reuse
// and must not widen the bounds.
void IPopupMenuControl::UpdateBounds() {
  mRECT = mTargetRECT = {};
  for (const MenuPanel& panel : mPanels) {
    if (!panel.shown) continue;
    mRECT = mRECT.Union(panel.target);
    mTargetRECT = mTargetRECT.Union(panel.rect);
  }
  OnResize();
  SetDirty(false);
}

}  // namespace zarvine
