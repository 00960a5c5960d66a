#include "sequencer/gestures/ItemGestures.h"

#include <algorithm>

#include "plugin/Settings.h"
#include "plugin/Zarvine.h"
#include "sequencer/MidiSeqOverlay.h"
#include "sequencer/gestures/ViewGestures.h"

namespace zarvine {

// ---- ItemTap

Gesture::Next ItemTap::Drag(float x, float y, const IMouseMod&) {
  return IsAway(x, y) ? std::make_unique<Pan>(mView, mPress) : nullptr;
}

void ItemTap::Release(float x, float y, const IMouseMod&) {
  if (IsAway(x, y) || !mEdit.BeforeEdit() || !mEdit.Find(mItem)) return;
  mEdit.ClearPointState();
  const bool adds = mPress.mod.S || mPress.mod.C;
  if (!adds) mEdit.selectedItems.clear();
  if (mEdit.ActiveItem() && adds) mEdit.SelectItem(mEdit.activeTrack, mEdit.activeItem);
  mEdit.SelectItem(mItem.track, mItem.item);
  mView.feedback.hoverLeftEdge = mOnLeftHalf;
  mView.FollowActiveItem();
  Layout().ScrollToActiveItem();
  mEdit.TellWindow();
}

// ---- ItemMove

ItemMove::ItemMove(MidiSeqOverlay& view, const SeqPress& press, ItemRef item)
    : Gesture(view, press),
      mItem(item),
      mDrag(mEdit, item, true),
      mAnchor(Layout().XToBeat(press.x)),
      mStart(mEdit.Find(item)->start),
      mTarget(item.track) {}

Gesture::Next ItemMove::Drag(float x, float y, const IMouseMod&) {
  if (!HasBegun(x, y)) return nullptr;
  mDrag.Move(mEdit, Snapped(mStart + Layout().XToBeat(x) - mAnchor) - mStart);
  const int below = Layout().TrackAtY(y);
  mTarget = mEdit.CanMoveToTrack(mDrag, mItem.track, below) ? below : mItem.track;
  Shown().items.clear();
  Shown().copies.clear();
  for (const ItemDrag::Item& item : mDrag.Items()) {
    (item.isCopy ? Shown().copies : Shown().items).push_back(item.place);
  }
  Shown().trackShift = mTarget - mItem.track;
  mEdit.TellWindow();
  return nullptr;
}

void ItemMove::Release(float, float, const IMouseMod&) { Finish(); }

void ItemMove::Finish() {
  if (HasBegun() && mTarget != mItem.track) {
    mEdit.MoveDraggedItemsToTrack(mDrag, mItem.track, mTarget);
  } else if (HasBegun() && mEdit.BeforeEdit()) {
    mEdit.Edited();
    mView.FollowActiveItem();
  }
  Layout().ScrollToActiveItem();
}

// ---- ItemResize

ItemResize::ItemResize(MidiSeqOverlay& view, const SeqPress& press, ItemRef item,
                       ItemDrag::Edge edge, ItemDrag::Resize resize)
    : Gesture(view, press),
      mDrag(mEdit, item, false),
      mEdge(edge),
      mResize(resize),
      mAnchor(Layout().XToBeat(press.x)),
      mItemTime{mEdit.Find(item)->start, mEdit.Find(item)->length} {}

Gesture::Next ItemResize::Drag(float x, float y, const IMouseMod&) {
  if (!HasBegun(x, y)) return nullptr;
  constexpr float kShortest = 0.01f;  // beats
  const float shortest = IsFree() ? kShortest : mEdit.GridStep();
  const float moved = Layout().XToBeat(x) - mAnchor;
  const bool isLeft = mEdge == ItemDrag::Edge::kLeft;
  const float before = isLeft ? mItemTime.start : mItemTime.end;
  mDrag.MoveEdge(mEdit, Snapped(before + moved) - before, mEdge, mResize, shortest);
  mEdit.TellWindow();
  return nullptr;
}

void ItemResize::Release(float, float, const IMouseMod&) { Cancel(); }

void ItemResize::Cancel() {
  if (!HasBegun() || !mEdit.BeforeEdit()) return;
  mEdit.Edited();
  mView.FollowActiveItem();
  Layout().ScrollToActiveItem();
}

// ---- ClipSlide

ClipSlide::ClipSlide(MidiSeqOverlay& view, const SeqPress& press)
    : Gesture(view, press),
      mClip{mEdit.activeTrack, mEdit.activeItem},
      mBefore(mEdit.ActiveItem()->offset) {
  const auto sample = mEdit.plugin.GetClipSample(mEdit.ActiveItem()->filePath);
  if (!sample || sample->sampleRate <= 0) return;
  mLength = float(sample->Frames() / sample->sampleRate * mEdit.plugin.settings.masterTempo / 60);
}

Gesture::Next ClipSlide::Drag(float x, float, const IMouseMod&) {
  SeqItem* clip = mEdit.Find(mClip);
  if (!clip) return nullptr;
  const float rate = clip->rate > 0.001f ? clip->rate : 1;
  const float moved = (x - mPress.x) / Layout().PixelsPerBeat() * rate;
  const float offset = clip->reverse ? mBefore + moved : mBefore - moved;
  clip->offset = std::clamp(offset, std::min(mBefore, 0.0f), std::max(mBefore, mLength));
  mEdit.playing ? mEdit.Edited() : mEdit.TellWindow();  // it is heard at once
  return nullptr;
}

}  // namespace zarvine
