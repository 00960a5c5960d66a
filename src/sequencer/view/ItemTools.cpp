// The buttons around the active item.
#include <cmath>

#include "sequencer/view/SeqLayout.h"

namespace zarvine {

namespace {

constexpr float kTolerance = 0.001f;  // beats

}  // namespace

// The left edge of something so wide that it stays on the timeline.
float SeqLayout::OnTimeline(float x, float width, float margin) const {
  return std::max(TimelineLeft() + margin, std::min(x, TimelineRight() - width - margin));
}

// Where the timeline begins there is no room beside an item: a short one would vanish below them.
bool SeqLayout::HasToolsAtLeft(const ItemTarget& item, float x) const {
  const float room = ScaleUI(6 + 82);
  const bool hidesIt = item.body.L - room < TimelineLeft() && item.body.Width() < 2 * room;
  return x < item.body.CentreX() && !hidesIt;
}

void SeqLayout::LayoutItemTools(const IRECT& body, bool atLeftEdge) {
  LayoutHandles(body, atLeftEdge);
  LayoutSplitButton(body);
  if (mEdit.IsAudioTrack(mEdit.activeTrack)) LayoutClipButtons(body);
  LayoutDeleteButtons(body, atLeftEdge);
}

// LENGTH beside the item, STRETCH farther out.
void SeqLayout::LayoutHandles(const IRECT& body, bool atLeftEdge) {
  const float size = ScaleUI(40), gap = ScaleUI(2), pair = 2 * size + gap;
  if (TimelineRight() - TimelineLeft() < pair) return;
  const float x = OnTimeline(atLeftEdge ? body.L - ScaleUI(6) - pair : body.R + ScaleUI(6), pair);
  const IRECT seen = ContentRectBelowRuler();
  const float y = std::max(seen.T, std::min(body.CentreY() - size / 2, seen.B - size));
  const IRECT left{x, y, x + size, y + size}, right = left.Move(size + gap, 0);
  lengthHandleRect = atLeftEdge ? right : left;
  stretchHandleRect = atLeftEdge ? left : right;
}

void SeqLayout::LayoutSplitButton(const IRECT& body) {
  const SeqItem& item = *mEdit.ActiveItem();
  const float x = BeatToX(mEdit.cursorBeat);
  if (mEdit.cursorBeat <= item.start + kTolerance ||
      mEdit.cursorBeat >= item.start + item.length - kTolerance || !IsOnTimeline(x)) {
    return;
  }
  const float width = ScaleUI(48), height = ScaleUI(26);
  const float left = OnTimeline(x - width / 2, width, ScaleUI(2));
  float top = body.B + ScaleUI(3);
  if (top + height > contentRect.B) top = body.B - height - ScaleUI(2);
  splitButtonRect = {left, top, left + width, top + height};
}

// SLIDE and RESAMPLE above the clip, REVERSE below it.
void SeqLayout::LayoutClipButtons(const IRECT& body) {
  const float height = ScaleUI(22), slide = ScaleUI(48), gap = ScaleUI(4), group = ScaleUI(164);
  const float highest = contentRect.T + kRulerHeight + ScaleUI(2);
  float left = OnTimeline(body.CentreX() - group / 2, group, ScaleUI(2));
  float top = body.T - ScaleUI(24);
  if (top < highest) top = std::min(highest, body.B - ScaleUI(24));
  slideButtonRect = {left, top, left + slide, top + height};
  resampleButtonRect = {left + slide + gap, top, left + group, top + height};

  const float width = ScaleUI(72);
  left = OnTimeline(body.CentreX() - width / 2, width);
  top = std::min(body.B + ScaleUI(3), contentRect.B - height);
  reverseButtonRect = {left, top, left + width, top + height};
  if (!splitButtonRect.Intersects(reverseButtonRect)) return;
  const float split = splitButtonRect.Width();
  float x = reverseButtonRect.R + gap;
  if (x + split > TimelineRight()) x = reverseButtonRect.L - gap - split;
  splitButtonRect = splitButtonRect.Move(x - splitButtonRect.L, 0);
}

void SeqLayout::LayoutDeleteButtons(const IRECT& body, bool atLeftEdge) {
  const float size = ScaleUI(30), gap = ScaleUI(4);
  const bool left = atLeftEdge && body.L + size <= TimelineRight();
  const float x = OnTimeline(left ? body.L : body.R - size, size);
  float y = body.B + ScaleUI(3);
  const IRECT& handle = stretchHandleRect;
  if (handle.Contains(x + size / 2, y)) y = handle.B + ScaleUI(3);
  deleteButtonRect = {x, y, x + size, y + size};
  if (deleteButtonRect.Intersects(reverseButtonRect)) {
    float to = reverseButtonRect.L - gap - size;
    if (to < TimelineLeft()) to = reverseButtonRect.R + gap;
    deleteButtonRect = deleteButtonRect.Move(to - x, 0);
  }
  if (mEdit.ActiveItem()->linkId != 0) {
    float to = deleteButtonRect.L - ScaleUI(72);
    if (to < TimelineLeft()) to = deleteButtonRect.R + gap;
    unlinkItemsButtonRect = {to, deleteButtonRect.T, to + ScaleUI(68), deleteButtonRect.B};
  }
  if (splitButtonRect.Intersects(deleteButtonRect) ||
      splitButtonRect.Intersects(unlinkItemsButtonRect)) {
    const float down = splitButtonRect.Height() + ScaleUI(3);
    deleteButtonRect = deleteButtonRect.Move(0, down);
    if (!unlinkItemsButtonRect.IsAbsent()) {
      unlinkItemsButtonRect = unlinkItemsButtonRect.Move(0, down);
    }
  }
}

}  // namespace zarvine
