/*
 * Sets the playhead, the loop and region playback from presses on the ruler. A tap seeks, but
 * turns into a loop drag once it moves sideways or is held. The loop is just shown while it is
 * dragged, and reaches the transport on release. The playhead follows the pointer while stopped,
 * but during playback it jumps once, on release.
 */
#include "sequencer/gestures/RulerGestures.h"

#include <algorithm>
#include <cmath>

#include "sequencer/MidiSeqOverlay.h"

namespace zarvine {

namespace {

constexpr float kBeforeEnd = 0.001f;    // beats: the last place to play from
constexpr float kShortestLoop = 0.01f;  // beats

}  // namespace

// ---- RulerTap

Gesture::Next RulerTap::Drag(float x, float, const IMouseMod&) {
  // The press's own height is passed, so only sideways movement counts.
  return IsAway(x, mPress.y) ? std::make_unique<LoopDrag>(mView, mPress) : nullptr;
}

Gesture::Next RulerTap::Idle() {
  return IsHeld(kHeldToMoveFreely) ? std::make_unique<LoopDrag>(mView, mPress) : nullptr;
}

void RulerTap::Release(float, float, const IMouseMod&) {
  SeqTransport& transport = mEdit.transport;
  if (mEdit.activeRegion >= 0) transport.SetLoop(mEdit.loopStart, mEdit.loopEnd);
  // Seeks to where the press began, not to where it was let go.
  transport.SeekTo(mEdit.GridBeatAt(Layout().XToBeat(mPress.x)));
}

// ---- LoopDrag

LoopDrag::LoopDrag(MidiSeqOverlay& view, const SeqPress& press)
    : Gesture(view, press),
      mAnchor(std::clamp(Layout().XToBeat(press.x), 0.0f, mEdit.lengthBeats - kBeforeEnd)),
      mLoop(RangeTo(mAnchor)) {
  Shown().loop = mLoop;
}

// All steps of the grid that the pointer has touched. Held before it moved, it leaves the grid.
SeqRange LoopDrag::RangeTo(float beat) const {
  const float step = IsFree() ? kShortestLoop : mEdit.GridStep(), end = mEdit.lengthBeats;
  SeqRange loop{std::min(beat, mAnchor), std::max(beat, mAnchor)};
  if (!IsFree()) {
    // With a step of 0.5, a drag from 1.2 to 2.1 gives 1.0 to 2.5: the start rounds down, and the
    // end takes in the whole step it touches.
    loop.start = std::floor(loop.start / step) * step;
    loop.end = std::min((std::floor(loop.end / step) + 1) * step, end);
  }
  if (loop.Length() < kShortestLoop) {
    // Too short a loop grows to one step, backward if the end is in the way. Free at 3.999 of 4
    // beats, it becomes 3.99 to 4.
    loop.end = std::min(loop.start + step, end);
    loop.start = std::min(loop.start, std::max(end - step, 0.0f));
  }
  return loop;
}

Gesture::Next LoopDrag::Drag(float x, float, const IMouseMod&) {
  if (!HasBegun(x, mPress.y)) return nullptr;
  // On the grid the pointer stays just before the end, as the end itself would count as the start
  // of another step.
  const float last = mEdit.lengthBeats - (IsFree() ? 0 : kBeforeEnd);
  mLoop = RangeTo(std::clamp(Layout().XToBeat(x), 0.0f, last));
  Shown().loop = mLoop;
  mEdit.TellWindow();
  return nullptr;
}

void LoopDrag::Release(float, float, const IMouseMod&) {
  mEdit.transport.SetLoop(mLoop.start, mLoop.end);
}

// ---- PlayheadDrag

Gesture::Next PlayheadDrag::Drag(float x, float, const IMouseMod&) {
  if (!HasBegun(x, mPress.y) || mEdit.playing) return nullptr;
  const float length = mEdit.ShownLength();
  // On the grid, the last place is one step before the end.
  const float last = IsFree() ? length : std::max(length - mEdit.GridStep(), 0.0f);
  MoveTo(std::clamp(Snapped(Layout().XToBeat(x)), 0.0f, last));
  return nullptr;
}

void PlayheadDrag::Release(float x, float, const IMouseMod&) {
  if (!mEdit.playing || !HasBegun()) return;
  MoveTo(std::clamp(Layout().XToBeat(x), 0.0f, mEdit.ShownLength()));
}

void PlayheadDrag::MoveTo(float beat) {
  const SeqItem* item = mEdit.noteEditorOpen ? mEdit.ActiveItem() : nullptr;
  if (item && !mEdit.playing) {
    mEdit.noteCursor = beat;
    if (mEdit.stepRecording) mEdit.stepCursor = beat;
  }
  // In the note editor the beat counts from the item's start: 1.5 in an item at 8 seeks to 9.5.
  // The result stays just before the song's end.
  mEdit.transport.SeekTo(std::min(beat + (item ? item->start : 0), mEdit.lengthBeats - kBeforeEnd));
}

// ---- RegionTap

Gesture::Next RegionTap::Drag(float x, float y, const IMouseMod&) {
  // A press that moves away is spent: it neither plays the region nor opens its menu.
  if (IsAway(x, y)) mRegion = -1;
  return nullptr;
}

Gesture::Next RegionTap::Idle() {
  if (mRegion < 0 || !IsHeld(kHeldToMoveFreely)) return nullptr;
  // Clearing the region as the menu opens keeps the release from playing it, and the next Idle
  // from opening the menu again.
  mView.menus.ShowRegionMenu(std::exchange(mRegion, -1), mPress.x);
  return nullptr;
}

void RegionTap::Release(float, float, const IMouseMod&) {
  if (mRegion >= 0) mEdit.transport.PlayRegion(mRegion);
}

}  // namespace zarvine
