#pragma once

#include <vector>

#include "songedit/SeqModel.h"

namespace zarvine {

// The selected items, their linked copies and the automation below them, on their way to another
// place or length. All is worked out from what was there at the press; the working copy changes,
// and nothing else.
class ItemDrag {
 public:
  ItemDrag() = default;  // nothing
  ItemDrag(const SeqModel& model, ItemRef pressed, bool withLanes);

  bool IsEmpty() const { return items.empty(); }

  void Move(SeqModel& model, float beats) const;  // as far as all stay within the arrangement

  enum class Edge { kLeft, kRight };
  enum class Resize {
    kLength,   // shows more or less of what is inside
    kStretch,  // plays it slower or faster
  };
  // Moves an edge of all by as much. None gets shorter than `shortest`. Notes that are recorded
  // meanwhile stay where they were played.
  void MoveEdge(SeqModel& model, float beats, Edge edge, Resize resize, float shortest);

  void RestoreLanes(SeqModel& model) const;

  struct Item {
    ItemRef place;
    SeqItem before;
    size_t noteCount;  // of those there now, that come from before; others were added
    // Nobody selected it, but another one, which is the same on a linked track. These go to another
    // track as one item: the links of the new place make the copies there.
    bool isCopy;
  };
  const std::vector<Item>& Items() const { return items; }
  bool HasCopyOn(int track, const Item& item) const;  // linked to that one

 private:
  struct Lane {
    int track, lane;
    std::vector<AutomationPoint> all, outside, inside;  // of the dragged items
  };

  std::vector<Item> items;
  std::vector<Lane> lanes;
};

}  // namespace zarvine
