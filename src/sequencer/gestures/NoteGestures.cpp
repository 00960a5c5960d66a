/*
 * Edits and sounds the notes of the open item while the pointer is down. The note drag copies the
 * chosen notes at the press and works out each step from those copies, so rounding and limits
 * never add up from step to step. The velocity strip and the key sweep act from their constructors
 * on, so a mere press already counts. Releasing a note or velocity drag runs its Cancel, which
 * passes the changed notes to FinishNoteEdit.
 */
#include "sequencer/gestures/NoteGestures.h"

#include <algorithm>
#include <cmath>

#include "sequencer/MidiSeqOverlay.h"
#include "songedit/DragRoom.h"

namespace zarvine {

namespace {

constexpr float kFingerHides = 52;  // units that a finger lifts a note, to see it

}  // namespace

// ---- NoteDrag

NoteDrag::NoteDrag(MidiSeqOverlay& view, const SeqPress& press, int note, What what)
    : Gesture(view, press),
      mWhat(what),
      mPressed(note),
      mNote(mEdit.ActiveItem()->notes[size_t(note)]),
      mBeat(Layout().XToBeat(press.x)),
      mRow(press.y + mEdit.zoom.scrollY),
      mHeardPitch(mNote.pitch) {
  // These indices are used again at each step, so the notes must keep their order until the drag
  // ends.
  for (const int index : mEdit.NotesToEdit()) {
    mNotes.push_back({index, mEdit.ActiveItem()->notes[size_t(index)]});
  }
  mView.HearNote(mNote.pitch, mNote.velocity);
}

Gesture::Next NoteDrag::Drag(float x, float y, const IMouseMod&) {
  SeqItem* item = mEdit.ActiveItem();
  if (!item || !HasBegun(x, y)) return nullptr;
  const float beats = Layout().XToBeat(x) - mBeat;
  mWhat == What::kMove ? Move(*item, beats, y) : SetLengths(*item, beats);
  using Readout = DragFeedback::NoteReadout;
  Shown().noteReadout = mWhat == What::kMove ? Readout::kMove : Readout::kLength;
  Shown().pointerX = x;
  Shown().pointerY = y;
  Shown().byTouch = mPress.mod.touch != 0;
  mEdit.TellWindow();
  return nullptr;
}

void NoteDrag::Move(SeqItem& item, float beats, float y) {
  const float grid = mEdit.GridStep(), swing = mEdit.MasterSwingAmount();
  const float wanted = mNote.start + beats;
  // Just the pressed note is snapped, and the others get the same shift. If it goes from 1.1 to
  // 1.5, a note at 2.3 goes to 2.7 and keeps its distance.
  const float start = IsFree() ? wanted : float(SnapBeatWithSwing(wanted, grid, swing, 0, false));
  const float lift = mPress.mod.touch != 0 ? kFingerHides : 0;
  // Both ends count the scroll position, so scrolling during the drag moves the notes too. The
  // lift puts them above the finger.
  const float moved = y + mEdit.zoom.scrollY - mRow - lift;
  DragRoom time, rows;
  for (const Entry& entry : mNotes) {
    const SeqNote& before = entry.before;
    // Room is given as before, then after. Rows count downward, so the rows above come first:
    // pitch 120 has 7 above and 120 below.
    time.Add(before.start, item.length - before.start - before.length);
    rows.Add(float(127 - before.pitch), float(before.pitch));
  }
  const float later = time.Limit(start - mNote.start);
  const int down = int(rows.Limit(std::round(moved / Layout().NoteRowHeight())));
  for (const Entry& entry : mNotes) {
    SeqNote& note = item.notes[size_t(entry.index)];
    note.start = entry.before.start + later;
    note.pitch = entry.before.pitch - down;
    // A source pitch that differed before the drag stays as it was. The copy is compared, since
    // note.pitch has just been overwritten.
    if (entry.before.sourcePitch == entry.before.pitch) note.sourcePitch = note.pitch;
  }
  const int pitch = item.notes[size_t(mPressed)].pitch;
  // Sounds once per new pitch, not at each pointer step within a row.
  if (pitch != std::exchange(mHeardPitch, pitch)) mView.HearNote(pitch, mNote.velocity);
}

void NoteDrag::SetLengths(SeqItem& item, float beats) {
  constexpr float kShortest = 0.01f;  // beats
  const float shortest = IsFree() ? kShortest : mEdit.GridStep();
  // The pressed note's end is snapped and the others grow by as much. If 0.9 becomes 1.25, a note
  // of 0.5 becomes 0.85.
  const float grown = Snapped(mNote.length + beats) - mNote.length;
  for (const Entry& entry : mNotes) {
    SeqNote& note = item.notes[size_t(entry.index)];
    // std::clamp needs its upper bound at or above the lower one. With a step of 0.25, a note 0.1
    // before the item's end gets 0.25 here, not 0.1.
    const float longest = std::max(item.length - note.start, shortest);
    note.length = std::clamp(entry.before.length + grown, shortest, longest);
  }
}

void NoteDrag::Cancel() {
  mEdit.preview.Release();
  // A press that never became a drag has changed nothing, so there is nothing to finish.
  if (HasBegun() && mEdit.BeforeEdit() && mEdit.ActiveItem()) mEdit.FinishNoteEdit();
}

// ---- VelocityDrag

VelocityDrag::VelocityDrag(MidiSeqOverlay& view, const SeqPress& press) : Gesture(view, press) {
  Drag(press.x, press.y, press.mod);
}

Gesture::Next VelocityDrag::Drag(float x, float, const IMouseMod&) {
  const IRECT& strip = Layout().velocityStripRect;
  const float share = (x - strip.L) / std::max(strip.Width(), 1.0f);
  // Stops at 1, since MIDI reads a note-on with velocity 0 as a note-off. The middle of the strip
  // gives 63.5, rounded to 64.
  const int velocity = std::clamp(int(std::lround(share * 127)), 1, 127);
  for (const int note : mEdit.NotesToEdit()) {
    mEdit.ActiveItem()->notes[size_t(note)].velocity = velocity;
  }
  mEdit.TellWindow();
  return nullptr;
}

void VelocityDrag::Cancel() {
  if (mEdit.BeforeEdit() && mEdit.ActiveItem()) mEdit.FinishNoteEdit();
}

// ---- KeySweep

KeySweep::KeySweep(MidiSeqOverlay& view, const SeqPress& press)
    : Gesture(view, press), mLast(Layout().PitchAtY(press.y)) {
  Hear(mLast);
  const bool toggles = mEdit.editTool == kToolSelect || press.mod.C || press.mod.S;
  if (!toggles) {
    mEdit.selectedNotes.clear();
    mEdit.activeNote = -1;
  }
  const std::vector<int> chosen = mEdit.NotesToEdit();
  const std::vector<SeqNote>& notes = mEdit.ActiveItem()->notes;
  int count = 0, selected = 0;
  for (int i = 0; i < int(notes.size()); ++i) {
    if (notes[size_t(i)].pitch != mLast) continue;
    ++count;
    selected += std::binary_search(chosen.begin(), chosen.end(), i);
  }
  // Decided once for the whole sweep: it deselects if the first key has notes and all of them are
  // chosen. With two of three chosen it selects.
  mDeselects = count > 0 && selected == count;
  Take(mLast, mLast);
}

void KeySweep::Hear(int pitch) {
  Shown().sweptPitch = pitch;
  mView.HearNote(pitch, kKeyVelocity);
}

void KeySweep::Take(int lowest, int highest) {
  const SeqItem* item = mEdit.ActiveItem();
  if (!item) return;
  for (int i = 0; i < int(item->notes.size()); ++i) {
    const int pitch = item->notes[size_t(i)].pitch;
    if (pitch < lowest || pitch > highest) continue;
    mDeselects ? mEdit.DeselectNote(i) : mEdit.SelectNote(i);
  }
  mEdit.TellWindow();
}

Gesture::Next KeySweep::Drag(float, float y, const IMouseMod&) {
  const int pitch = Layout().PitchAtY(y), last = std::exchange(mLast, pitch);
  if (pitch == last) return nullptr;
  Hear(pitch);
  // A fast pointer skips keys, so the whole span is taken: from 60 to 64 also takes 61 to 63.
  Take(std::min(pitch, last), std::max(pitch, last));
  return nullptr;
}

}  // namespace zarvine
