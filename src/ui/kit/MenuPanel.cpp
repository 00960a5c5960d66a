/*
 * Places the cells of one menu inside the allowed area and tells which item a cell or a point
 * stands for. LayOutPanel fills a new MenuPanel through PanelLayout, which places a grid or a list
 * and then moves the result into the area. If a panel scrolls, its cells stay put and `offset`
 * moves the items through them. Cell numbers and item numbers then differ, so callers go through
 * CellToItemIndex or ItemAt.
 */
#include "ui/kit/MenuPanel.h"

#include <algorithm>
#include <cmath>

namespace zarvine {

namespace {

constexpr float kCellReach = 16;  // a near miss still hits
constexpr int kFewestRows = 3;    // of a menu that scrolls: two arrows and an item

// A menu that scrolls opens with its checked item near the middle.
void ScrollToChecked(MenuPanel& panel) {
  for (int i = 0; i < panel.menu->Count(); ++i) {
    if (!panel.menu->GetItem(i).IsChecked()) continue;
    // Of 40 items in 10 rows without a header, a checked item 20 gives offset 15 and appears in
    // cell 6, as the up arrow takes cell 0. headerCount and visibleRows must be set before, since
    // MaxOffset reads them.
    panel.offset = std::clamp(i - panel.headerCount - panel.visibleRows / 2, 0, panel.MaxOffset());
    return;
  }
}

// Lays out one panel in one Run. The panel must already have its menu, parent and cell size, and
// has to outlive this object, as style and options do.
class PanelLayout {
 public:
  PanelLayout(const MenuStyle& style, const MenuOptions& options, MenuPanel& panel, float x,
              float y)
      : mStyle(style),
        mOptions(options),
        mArea(options.allowedArea),
        mPanel(panel),
        mCount(panel.menu->Count()),
        mIsRoot(panel.parent < 0),
        mLeft(x + style.panelPadding),
        mTop(y + style.panelPadding) {}

  void Run() {
    const int columns = std::min(std::max(mCount, 1), mOptions.columns);
    // Only a root can become a grid; sub-menus are always lists.
    if (!mIsRoot || columns < 2 || !PlaceGrid(columns)) PlaceList();
    Finish();
  }

 private:
  float HeightOf(int item) const {
    return mPanel.menu->GetItem(item).IsSeparator() ? mStyle.separatorHeight
                                                    : mPanel.cellSize.height;
  }

  // False: too few cells for a grid.
  bool PlaceGrid(int columns) {
    const float gap = mStyle.cellGap, edge = mStyle.panelPadding + mStyle.shadowSize;
    const float cellHeight = mPanel.cellSize.height;
    int header = 0;
    while (header < mCount) {
      const IPopupMenu::Item& item = mPanel.menu->GetItem(header);
      // The first plain item with a tag of 0 or more ends the header. Titles, separators and
      // sub-menus before it stay in place while the rest scrolls.
      if (item.tag >= 0 && !item.subMenu && !item.IsTitle() && !item.IsSeparator()) break;
      ++header;
    }
    const float left = std::max(mArea.L + edge, mLeft), top = std::max(mArea.T + edge, mTop);
    const float width = mArea.R - edge - left - float(columns - 1) * gap;
    mPanel.cellSize.width = std::max(width, 1.f) / float(columns);

    const float height = std::max(mArea.B - edge - top, 1.f);
    // n cells have n - 1 gaps, hence the added gap: a height of 100 holds int(102 / 22) = 4 cells
    // of 20 with gaps of 2.
    const int fitting = std::max(1, int(std::floor((height + gap) / (cellHeight + gap))));
    // Rounds up: 10 items in 4 columns need 3 rows.
    const int needed = std::max(1, (mCount + columns - 1) / columns);
    const int rows = std::min(fitting, needed);
    int cells = rows * columns;
    // A grid needs the header and two more cells, which is what the two arrows take.
    if (cells < header + 2) return false;

    mPanel.headerCount = header;
    mPanel.scrolls = cells < mCount;
    if (mPanel.scrolls) {
      mPanel.visibleRows = std::max(cells - header, 2);
    } else {
      cells = mCount;
    }
    float y = top;
    for (int i = 0; i < cells; ++i) {
      // Items run down a column before the next begins: with 3 rows, item 3 heads the second
      // column.
      const int column = i / rows;
      if (i % rows == 0) y = top;
      const float x = left + float(column) * (mPanel.cellSize.width + gap);
      // Cells whose items change while scrolling share one height, whatever they show; header
      // cells and those of a grid that doesn't scroll can follow their item.
      const bool ownHeight = !mPanel.scrolls || i < header;
      const float bottom = y + (ownHeight ? HeightOf(i) : cellHeight);
      mPanel.cells.push_back({x, y, x + mPanel.cellSize.width, bottom});
      y = bottom + gap;
    }
    if (mPanel.scrolls) ScrollToChecked(mPanel);
    return true;
  }

  void PlaceList() {
    const float gap = mStyle.cellGap;
    std::vector<int> breaks;  // items that begin a new column
    float y = mTop;
    for (int i = 0; i < mCount; ++i) {
      const int limit = mIsRoot ? mOptions.maxItemsPerColumn : 0;
      const bool full = limit > 0 && i >= 2 && i % limit == 0;
      if (full || y + HeightOf(i) + mStyle.panelPadding > mArea.B) {
        breaks.push_back(i);
        // One break proves a sub-menu too tall. It never gets a second column, so the others don't
        // matter.
        if (!mIsRoot) break;
        y = mTop;
      }
      y += HeightOf(i) + gap;
    }
    const float columns = float(breaks.size() + 1);
    const float width = columns * mPanel.cellSize.width + (columns - 1) * gap +
                        2 * (mStyle.panelPadding + mStyle.shadowSize);
    // Further columns need a root, the option for them, and room for the whole panel with its
    // shadow.
    const bool mayWrap = mIsRoot && !mOptions.scrollWhenTooTall && width <= mArea.Width();
    if (breaks.empty() || mayWrap) {
      PlaceColumns(breaks);
    } else {
      PlaceScrolling();
    }
  }

  void PlaceColumns(const std::vector<int>& breaks) {
    float x = mLeft, y = mTop;
    auto next = breaks.begin();
    for (int i = 0; i < mCount; ++i) {
      if (next != breaks.end() && *next == i) {
        ++next;
        x += mPanel.cellSize.width + mStyle.cellGap;
        y = mTop;
      }
      mPanel.cells.push_back({x, y, x + mPanel.cellSize.width, y + HeightOf(i)});
      y += HeightOf(i) + mStyle.cellGap;
    }
  }

  void PlaceScrolling() {
    const float step = mPanel.cellSize.height + mStyle.cellGap;
    const auto rowsBelow = [&](float top) {
      return int(std::floor((mArea.B - mStyle.panelPadding - top) / step));
    };
    int rows = rowsBelow(mTop);
    // A root keeps its place while three rows fit below it; a sub-menu moves to the top of the
    // area as soon as some item has no row.
    if (rows < (mIsRoot ? kFewestRows : mCount)) {
      mTop = std::min(mTop, mArea.T + mStyle.shadowSize + mStyle.panelPadding);
      rows = rowsBelow(mTop);
    }
    // The move may have made room for all items, and a limit on items per column can lead here
    // with a menu that fits anyway.
    if (rows >= mCount) {
      PlaceColumns({});
      return;
    }
    mPanel.scrolls = true;
    // Below three rows there would be no item between the arrows, so a very low area is exceeded
    // instead.
    mPanel.visibleRows = std::max(kFewestRows, rows);
    for (int i = 0; i < mPanel.visibleRows; ++i) {
      const float y = mTop + float(i) * step;
      mPanel.cells.push_back({mLeft, y, mLeft + mPanel.cellSize.width, y + mPanel.cellSize.height});
    }
    ScrollToChecked(mPanel);
  }

  void Finish() {
    if (mIsRoot && mOptions.fillAllowedArea) {
      mPanel.rect = mPanel.target = mArea;
      return;
    }
    IRECT all;
    for (const IRECT& cell : mPanel.cells) all = all.Union(cell);
    mPanel.rect = all.Grow(mStyle.panelPadding);
    mPanel.target = mPanel.rect.Grow(mStyle.shadowSize);
    // Cells, background and shadow must move by the same amount, or hits and drawing would no
    // longer agree.
    const float dX = ShiftInto(mArea.L, mArea.R, mPanel.target.L, mPanel.target.R);
    const float dY = ShiftInto(mArea.T, mArea.B, mPanel.target.T, mPanel.target.B);
    for (IRECT& cell : mPanel.cells) cell = cell.Move(dX, dY);
    mPanel.rect = mPanel.rect.Move(dX, dY);
    mPanel.target = mPanel.target.Move(dX, dY);
  }

  // A panel that is larger than the area keeps its beginning in sight.
  static float ShiftInto(float areaFrom, float areaTo, float from, float to) {
    if (to - from > areaTo - areaFrom) return areaFrom - from;
    // In an area 0..100, a panel at 90..120 moves by -20, one at -5..25 by 5, and one that fits by
    // 0.
    return std::min(std::max(0.f, areaFrom - from), areaTo - to);
  }

  const MenuStyle& mStyle;
  const MenuOptions& mOptions;
  const IRECT mArea;
  MenuPanel& mPanel;
  const int mCount;
  const bool mIsRoot;
  float mLeft, mTop;  // of the first cell
};

}  // namespace

MenuPanel LayOutPanel(const MenuStyle& style, const MenuOptions& options, IPopupMenu& menu,
                      CellSize cellSize, float x, float y, int parent) {
  MenuPanel panel;
  panel.menu = &menu;
  panel.parent = parent;
  panel.cellSize = cellSize;
  PanelLayout(style, options, panel, x, y).Run();
  return panel;
}

int MenuPanel::MaxOffset() const {
  // The + 1 makes up for the cell the up arrow takes: 20 items in 8 rows scroll by up to 13, where
  // the arrow and items 13 to 19 fill the cells.
  return std::max(menu->Count() - headerCount - visibleRows + 1, 0);
}

void MenuPanel::ScrollBy(int items) { offset = std::clamp(offset + items, 0, MaxOffset()); }

int MenuPanel::CellToItemIndex(int cell) const {
  if (cell < 0 || cell >= int(cells.size())) return -1;
  if (!scrolls || cell < headerCount) return cell;
  if (cell >= headerCount + visibleRows || IsUpArrow(cell) || IsDownArrow(cell)) return -1;
  // Once the up arrow shows, items lag by one. At offset 1 the second scrolling cell still shows
  // its item of offset 0; only the first item has gone.
  return cell + offset - (offset >= 1 ? 1 : 0);
}

const IPopupMenu::Item* MenuPanel::ItemAt(int cell) const {
  const int item = CellToItemIndex(cell);
  return item >= 0 && item < menu->Count() ? &menu->GetItem(item) : nullptr;
}

int MenuPanel::HitTestCells(float x, float y) const {
  const auto isDisabled = [this](int cell) {
    const IPopupMenu::Item* item = ItemAt(cell);
    return item && item->IsDisabled();
  };
  int nearest = -1;
  float nearestDistance = kCellReach * kCellReach;
  for (int i = 0; i < int(cells.size()); ++i) {
    const IRECT& cell = cells[size_t(i)];
    // A disabled cell under the point isn't returned here but becomes the nearest at distance 0,
    // so the result is -1 and not an enabled neighbour.
    if (cell.Contains(x, y) && !isDisabled(i)) return i;
    const float dX = std::max({cell.L - x, x - cell.R, 0.f});
    const float dY = std::max({cell.T - y, y - cell.B, 0.f});
    if (dX * dX + dY * dY < nearestDistance) {
      nearest = i;
      nearestDistance = dX * dX + dY * dY;
    }
  }
  // The reach bridges gaps and padding but ends at the panel's edge, shadow included.
  return nearest >= 0 && Holds(x, y) && !isDisabled(nearest) ? nearest : -1;
}

}  // namespace zarvine
