/*
 * Lays out a band of source handles above the bottom panel, listing a handle only while its twin
 * elsewhere is hidden. OnResize does all the work: it collects the items, picks a grid for their
 * number, places the band and then the items in it. The twins must have been shown or hidden
 * before it runs.
 */
#include "ui/modulation/PerformanceOverlay.h"

#include <algorithm>
#include <vector>

#include "plugin/Zarvine.h"
#include "ui/shell/Editor.h"
#include "ui/shell/PerformanceSources.h"

namespace zarvine {

namespace {

struct Grid {
  int rows, columns;
  float Height() const { return rows == 1 ? 38 : rows == 2 ? 64 : 94; }
};

// Takes the fewest rows that the width allows. Six items stand in one row from 680 on, in two rows
// of three from 360, and in three rows of two below that. The number indexes the table, so it may
// be 9 at most; none still gives one column, which keeps the division by columns valid.
Grid GridFor(int items, float width) {
  // The width from which on they stand in one row, by their number.
  constexpr float kOneRow[] = {0, 0, 320, 320, 480, 600, 680, 780, 880, 880};
  if (width >= kOneRow[items]) return {1, std::max(items, 1)};
  if (items <= 3) return {items, 1};
  const float twoRows = items <= 5 ? 0 : items == 6 ? 360 : 460;
  if (width >= twoRows) return {2, (items + 1) / 2};
  return {3, (items + 2) / 3};
}

}  // namespace

PerformanceOverlay::PerformanceOverlay(const IRECT& r) : DockedPanel(r) {}

void PerformanceOverlay::Hide(bool hide) {
  // This comes first because OnResize reads mHide to show or hide the handles, which are controls
  // of their own and don't follow the panel by themselves.
  IControl::Hide(hide);
  OnResize();
}

void PerformanceOverlay::OnResize() {
  if (!GetUI()) return;
  struct Item {
    IControl* control;
    float least, most;  // width
  };
  std::vector<Item> items;
  const auto add = [&](int tag, int twin, float least, float most) {
    IControl* control = GetUI()->GetControlWithTag(tag);
    const IControl* above = GetUI()->GetControlWithTag(twin);
    if (!control || !above) return;  // while the window is built
    const bool listed = above->IsHidden();
    control->Hide(mHide || !listed);
    if (listed) items.push_back({control, least, most});
  };
  int tag = kTagPerformanceSource;
  // The tag moves on with every source, listed or not, so the tags must be numbered in the order
  // of kPerformanceSources.
  for (const PerformanceSource& source : kPerformanceSources) {
    add(tag++, source.stripTag, 60, source.width);
  }
  add(kTagPerformanceLinkMatrix, kTagLinkMatrixButton, 1, 105);

  const PanelMetrics metrics = EditorOf(*this).Metrics();
  const float width = metrics.width, bottom = metrics.height - metrics.GetBottomPanelHeight();
  const Grid grid = GridFor(int(items.size()), width);
  Place({0, std::max(metrics.GetTopInset(), bottom - grid.Height()), width, bottom});
  const float cellWidth = (width - 2 * kEdge) / float(grid.columns);
  const float cellHeight = (mRECT.Height() - 2 * kEdge) / float(grid.rows);
  for (int i = 0; i < int(items.size()); ++i) {
    const Item& item = items[size_t(i)];
    const int column = i % grid.columns, row = i / grid.columns;
    constexpr float kGap = 8, kCross = 20, kHeight = 19;
    // The rightmost cell of the top row gives up 20 at its right, and its centre moves left by 10
    // to stay in the middle of what remains.
    const bool besidesCross = row == 0 && grid.columns > 1 && column == grid.columns - 1;
    const float room = cellWidth - kGap - (besidesCross ? kCross : 0);
    const float x = kEdge + cellWidth * (float(column) + 0.5f) - (besidesCross ? kCross / 2 : 0);
    const float y = mRECT.T + kEdge + cellHeight * (float(row) + 0.5f);
    // The least width wins over the room, and the most over both: with a room of 50 and a least of
    // 60, an item becomes 60 wide if its most allows that.
    const float half = std::min(item.most, std::max(room, item.least)) / 2;
    PlaceInside(*item.control, {x - half, y - kHeight / 2, x + half, y + kHeight / 2});
  }
}

}  // namespace zarvine
