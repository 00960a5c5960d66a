/*
 * Sweeps act on whatever lies under the moving pointer. Each event spans a slightly grown
 * rectangle from the last position to the present one and compares it with the bodies in the
 * layout's target lists, so a fast move still reaches what lies between two events. The select
 * sweep settles at the first thing it takes whether it selects or deselects, and keeps to that
 * until it ends; the erase sweep deletes at most one target per event. Both constructors run their
 * own drag once, so the press already counts.
 */
#include "sequencer/gestures/SweepGestures.h"

#include <algorithm>

#include "sequencer/MidiSeqOverlay.h"

namespace zarvine {

namespace {

// What the pointer passed since the last event.
IRECT Passed(float fromX, float fromY, float x, float y) {
  // At the press both positions are the same and the rectangle would have no area. Grown by 2, a
  // press at (100, 50) covers 98 to 102 and 48 to 52.
  constexpr float kReach = 2;
  return IRECT{std::min(fromX, x), std::min(fromY, y), std::max(fromX, x), std::max(fromY, y)}.Grow(
      kReach);
}

}  // namespace

// ---- SelectSweep

SelectSweep::SelectSweep(MidiSeqOverlay& view, const SeqPress& press)
    : Gesture(view, press), mLastX(press.x), mLastY(press.y) {
  Drag(press.x, press.y, press.mod);
}

Gesture::Next SelectSweep::Drag(float x, float y, const IMouseMod&) {
  const IRECT passed = Passed(std::exchange(mLastX, x), std::exchange(mLastY, y), x, y);
  for (const SeqNoteTarget& target : Layout().noteTargets) {
    if (target.body.Intersects(passed)) Take(-1, target.note);
  }
  for (const ItemTarget& target : Layout().itemTargets) {
    if (target.body.Intersects(passed)) Take(target.track, target.item);
  }
  const bool isOnKeys = mEdit.noteEditorOpen && x < Layout().TimelineLeft() &&
                        Layout().ContentRectBelowRuler().Contains(x, y);
  // Off the keys the last key is forgotten, so coming back counts as a fresh entry: the key is
  // heard again and no range is drawn from where the pointer left.
  isOnKeys ? PassKeys(y) : void(mKey = -1);
  mEdit.TellWindow();
  return nullptr;
}

// A key whose notes are all selected begins a sweep that deselects.
void SelectSweep::PassKeys(float y) {
  const int key = Layout().PitchAtY(y), last = std::exchange(mKey, key);
  // Moves within one key end here, otherwise each event would start its note again.
  if (key == last) return;
  mView.HearNote(key, kKeyVelocity);
  // A jump from key 60 to 64 takes 60 to 64 inclusive; on entry there is no last key and the range
  // is the one key.
  const int lowest = last < 0 ? key : std::min(key, last), highest = std::max(key, last);
  const std::vector<SeqNote>& notes = mEdit.ActiveItem()->notes;
  const std::vector<int> chosen = mEdit.NotesToEdit();
  std::vector<int> passed;
  for (int i = 0; i < int(notes.size()); ++i) {
    const int pitch = notes[size_t(i)].pitch;
    if (pitch >= lowest && pitch <= highest) passed.push_back(i);
  }
  if (passed.empty()) return;
  if (mAction == Action::kUndecided) {
    // Decided here for the whole key, because Take would judge by its first note alone.
    // std::includes needs both lists ascending; `passed` is built that way.
    const bool areSelected =
        std::includes(chosen.begin(), chosen.end(), passed.begin(), passed.end());
    mAction = areSelected ? Action::kDeselect : Action::kSelect;
  }
  for (const int note : passed) Take(-1, note);
}

// A negative track means that the index is a note's; otherwise it is an item's in that track.
void SelectSweep::Take(int track, int index) {
  const bool isNote = track < 0;
  const std::vector<int> notes = mEdit.NotesToEdit();
  const bool isSelected = isNote ? std::binary_search(notes.begin(), notes.end(), index)
                                 : mEdit.IsItemSelected(track, index);
  if (mAction == Action::kUndecided) mAction = isSelected ? Action::kDeselect : Action::kSelect;
  const bool selects = mAction == Action::kSelect;
  // What is already as wanted is left alone, so meeting the same target again in the next event
  // changes nothing.
  if (selects == isSelected) return;
  if (isNote) return selects ? mEdit.SelectNote(index) : mEdit.DeselectNote(index);
  selects ? mEdit.SelectItem(track, index) : mEdit.DeselectItem(track, index);
}

// ---- EraseSweep

EraseSweep::EraseSweep(MidiSeqOverlay& view, const SeqPress& press)
    : Gesture(view, press), mLastX(press.x), mLastY(press.y) {
  Drag(press.x, press.y, press.mod);
}

// One at a time: the others have moved up in their lists.
Gesture::Next EraseSweep::Drag(float x, float y, const IMouseMod&) {
  const IRECT passed = Passed(std::exchange(mLastX, x), std::exchange(mLastY, y), x, y);
  // Searches from the back, so where several bodies meet the rectangle the last in the list wins.
  const auto topmost = [&](const auto& targets) {
    return std::find_if(targets.rbegin(), targets.rend(),
                        [&](const auto& target) { return target.body.Intersects(passed); });
  };
  const SeqLayout& layout = Layout();
  const auto note = topmost(layout.noteTargets);
  const auto item = topmost(layout.itemTargets);
  // A note goes before an item when both are met.
  if (note != layout.noteTargets.rend()) {
    mEdit.DeleteNote(note->note);
  } else if (item != layout.itemTargets.rend()) {
    mEdit.DeleteItem(item->track, item->item);
  }
  return nullptr;
}

}  // namespace zarvine
