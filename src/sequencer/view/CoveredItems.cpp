// Items that lie under others. Where they begin stands a button that leads to them.
#include <algorithm>
#include <cmath>
#include <numeric>

#include "sequencer/view/SeqLayout.h"

namespace zarvine {

int CoveredTarget::Below(int item) const {
  const auto below = std::find_if(items.begin(), items.end(), [&](int i) { return i < item; });
  return below == items.end() ? items.front() : *below;
}

std::vector<int> SeqLayout::ItemsFromBottom(int track) const {
  std::vector<int> order(mEdit.tracks[size_t(track)].items.size());
  std::iota(order.begin(), order.end(), 0);
  const auto active = std::find(order.begin(), order.end(), mEdit.activeItem);
  if (track == mEdit.activeTrack && active != order.end()) {
    std::rotate(active, active + 1, order.end());
  }
  return order;
}

// Goes from the top down and notes what of the row is taken, unit by unit.
void SeqLayout::LayoutCoveredItems(size_t firstTarget) {
  constexpr int kLeastSeen = 12;  // units, to find and press an item
  const float left = TimelineLeft();
  std::vector<char> isTaken(size_t(std::ceil(TimelineRight() - left)) + 1);
  for (size_t i = itemTargets.size(); i-- > firstTarget;) {
    const ItemTarget& item = itemTargets[i];
    const float from = item.body.L - left, to = item.body.R - left;
    const int begin = int(from), end = int(std::ceil(to));
    const auto seen = std::count(isTaken.begin() + begin, isTaken.begin() + end, 0);
    if (seen < std::min(kLeastSeen, end - begin)) AddCoveredItem(item);
    for (int x = int(std::ceil(from)); x < int(to); ++x) isTaken[size_t(x)] = 1;
  }
}

void SeqLayout::AddCoveredItem(const ItemTarget& item) {
  const float width = ScaleUI(34), height = ScaleUI(24), gap = ScaleUI(3);
  const float y = HeaderRect(item.track).B - ScaleUI(8) - height;
  float x = item.body.L + gap;
  // A long item has its handles upon itself where the timeline begins and ends.
  const ItemTarget* top = ItemAt(item.body.L, item.body.T);
  if (top && top->body.Width() > ScaleUI(250)) {
    const float handles = ScaleUI(82) + gap;
    x = std::clamp(x, TimelineLeft() + handles, TimelineRight() - handles - width);
  }
  const IRECT button{x, y, x + width, y + height};
  if (Seen(button).IsEmpty()) return;
  for (CoveredTarget& other : coveredTargets) {
    if (other.track != item.track || !other.rect.Intersects(button)) continue;
    other.items.push_back(item.item);
    std::sort(other.items.rbegin(), other.items.rend());
    return;
  }
  coveredTargets.push_back({item.track, {item.item}, button});
}

}  // namespace zarvine
