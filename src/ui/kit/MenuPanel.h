#pragma once

#include <string>
#include <vector>

#include "ui/kit/Toolkit.h"

namespace zarvine {

// What menus look like. Lengths in layout units.
struct MenuStyle {
  IText text;  // labels are drawn left-aligned whatever it says
  IColor panelBackgroundColor{255, 255, 255, 255};
  IColor highlightColor{255, 0, 0, 255};
  IColor highlightedTextColor{255, 255, 255, 255};
  IColor textColor{255, 0, 0, 0};
  IColor disabledTextColor{255, 127, 127, 127};
  IColor separatorColor{255, 200, 200, 200};
  float cellGap = 2;
  float separatorHeight = 2;
  float cornerRadius = 5;
  float shadowSize = 10;  // room around every panel for its shadow
  float opacity = 0.95f;
  float textPadding = 5;  // between tick and label, and behind the label
  float tickSize = 10;    // column for the tick at the left of each cell
  float arrowRoom = 8;    // for the arrow that announces a sub-menu
  float panelPadding = 5;
};

// How the next menu is laid out. All but preferBelowAnchor return to these values when it closes.
struct MenuOptions {
  IRECT allowedArea;  // no panel leaves it, shadows included
  bool allowedAreaSet = false;
  bool scrollWhenTooTall = true;  // instead of adding columns
  bool fillAllowedArea = false;
  bool preferBelowAnchor = true;
  int columns = 1;            // 2 or more: a grid
  int maxItemsPerColumn = 0;  // 0: no limit
};

struct CellSize {
  float width = 0, height = 0;
};

// One shown menu: the root menu or an open sub-menu. Cells are places on the panel; when it scrolls
// they show different items in turn.
struct MenuPanel {
  IPopupMenu* menu = nullptr;
  int parent = -1;  // index among the panels, -1 for the root
  CellSize cellSize;
  std::vector<IRECT> cells;
  IRECT rect;    // background
  IRECT target;  // with the shadow
  bool shown = true;
  float weight = 0;      // of the drawing, 0 to the style's opacity
  int highlighted = -1;  // cell whose sub-menu is open

  bool scrolls = false;
  int headerCount = 0;  // leading cells that stay where they are
  int visibleRows = 0;  // cells of the part that scrolls
  int offset = 0;       // items scrolled past

  int MaxOffset() const;
  void ScrollBy(int items);
  bool IsUpArrow(int cell) const { return scrolls && offset >= 1 && cell == headerCount; }
  bool IsDownArrow(int cell) const {
    return scrolls && offset < MaxOffset() && cell == headerCount + visibleRows - 1;
  }
  // -1 for an arrow and for cells beyond the part that scrolls.
  int CellToItemIndex(int cell) const;
  const IPopupMenu::Item* ItemAt(int cell) const;  // null without one
  bool Holds(float x, float y) const { return rect.Contains(x, y) || target.Contains(x, y); }
  // The cell under the point, or the nearest one within reach; -1: none, or a disabled item.
  int HitTestCells(float x, float y) const;
};

// Lays the cells out with the first one at (x, y) inside the panel's padding.
MenuPanel LayOutPanel(const MenuStyle& style, const MenuOptions& options, IPopupMenu& menu,
                      CellSize cellSize, float x, float y, int parent);

}  // namespace zarvine
