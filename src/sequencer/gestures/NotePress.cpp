// The note editor.
#include <algorithm>
#include <cmath>

#include "sequencer/MidiSeqOverlay.h"
#include "sequencer/gestures/NoteGestures.h"
#include "sequencer/gestures/Press.h"
#include "sequencer/gestures/RulerGestures.h"
#include "sequencer/gestures/SpaceGestures.h"
#include "sequencer/gestures/SweepGestures.h"
#include "sequencer/gestures/ViewGestures.h"

namespace zarvine {

// While the editor is open this takes every press, so the parts that StartGesture asks later never
// see one. The press is tried on the split button, the ruler, the notes, the keys and then the
// empty grid.
bool PressReader::TakeNoteEditor() {
  if (!mEdit.noteEditorOpen) return false;
  if (mPress.mod.S) return Start<Pan>();
  const bool isOnTimeline = mLayout.IsOnTimeline(mPress.x);
  // True without a gesture: the press is used up, though nothing can be edited.
  if (!mEdit.BeforeEdit() || !mEdit.ActiveItem()) return true;
  mView.Layout();  // notes may have been recorded
  if (IsOn(mLayout.splitButtonRect)) {
    mEdit.SplitAtCursor();
  } else if (!IsBelowRuler()) {
    if (isOnTimeline) PressNoteRuler();
  } else if (const SeqNoteTarget* note = mLayout.NoteAt(mPress.x, mPress.y)) {
    PressNote(note->note, IsOn(note->edge));
  } else if (!isOnTimeline) {
    Start<KeySweep>();
  } else if (mEdit.editTool == kToolEdit) {
    Start<GridTap>();
  } else {
    mEdit.editTool == kToolSelect ? Start<SelectSweep>() : Start<EraseSweep>();
  }
  return true;
}

// The cursor goes there at once, and on with the pointer. A press on its handle leaves it.
void PressReader::PressNoteRuler() {
  const float cursor = mLayout.BeatToX(mLayout.NoteCursorBeat());
  const bool isOnHandle = std::fabs(mPress.x - cursor) <= mLayout.ScaleUI(16) &&
                          mPress.y <= mLayout.contentRect.T + mLayout.ScaleUI(22);
  if (!isOnHandle) {
    const SeqItem& item = *mEdit.ActiveItem();
    const float grid = mEdit.GridStep(), last = std::max(item.length - grid, 0.0f);
    // Rounds down to the step under the pointer, and leaves one step before the end. With a grid
    // of 0.25, a press at 1.9 gives 1.75, and an item of 4 beats allows at most 3.75.
    const float beat = std::floor(mLayout.XToBeat(mPress.x) / grid) * grid;
    const float at = std::clamp(beat, 0.0f, last);
    if (!mEdit.playing) {
      mEdit.noteCursor = at;
      if (mEdit.stepRecording) mEdit.stepCursor = at;
    }
    // The cursor counts from the item's start, the transport from the song's: 1.75 in an item at 8
    // seeks to 9.75.
    mEdit.transport.SeekTo(item.start + at);
  }
  Start<PlayheadDrag>();
}

void PressReader::PressNote(int note, bool onEdge) {
  if (mEdit.editTool == kToolSelect) {
    Start<SelectSweep>();
  } else if (mEdit.editTool == kToolErase) {
    Start<EraseSweep>();
  } else {
    const std::vector<int> chosen = mEdit.NotesToEdit();
    // A press on a chosen note keeps the selection, so the group moves together. This must come
    // before the start of NoteDrag, whose constructor copies the notes to edit. The search relies
    // on sorted indices.
    if (!std::binary_search(chosen.begin(), chosen.end(), note)) {
      if (!mPress.mod.C) mEdit.selectedNotes.clear();
      mEdit.SelectNote(note);
    }
    mEdit.activeNote = note;
    Start<NoteDrag>(note, onEdge ? NoteDrag::What::kLength : NoteDrag::What::kMove);
    mEdit.TellWindow();
  }
}

}  // namespace zarvine
