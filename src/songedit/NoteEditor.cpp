// Between the arrangement and the notes of one item.
#include "songedit/ArrangementEditor.h"

namespace zarvine {

bool ArrangementEditor::OpenNoteEditor(int track, int item) {
  if (IsAudioTrack(track) || !BeforeEdit() || !Find({track, item})) return false;
  selectingTracks = false;
  ClearPointState();
  mArrangementZoom = zoom;
  mArrangementTracks = selectedTrackMask;
  zoom = {};
  activeTrack = track;
  activeItem = item;
  activeNote = -1;
  selectedNotes.clear();
  noteCursor = stepCursor = 0;
  noteEditorOpen = true;
  recorder.editedItems = links.CollectLinkedItems(track, item);
  selectedTrackMask = 0;
  for (const ItemRef& copy : recorder.editedItems) selectedTrackMask |= 1 << copy.track;
  recorder.SyncRecordArmToPlugin();
  mWindow->ArrangementChanged();
  return true;
}

void ArrangementEditor::CloseNoteEditor() {
  if (!noteEditorOpen || !BeforeEdit()) return;
  LeaveNoteEditor();
  recorder.SyncRecordArmToPlugin();
  mWindow->ArrangementChanged();
}

void ArrangementEditor::LeaveNoteEditor() {
  noteEditorOpen = false;
  selectedTrackMask = mArrangementTracks;
  zoom = mArrangementZoom;
  activeNote = -1;
  selectedNotes.clear();
  stepCursor = 0;
  noteCursor = -1;
}

void ArrangementEditor::PreviewNote(int trackMask, int pitch, int velocity) {
  preview.Release();
  if (playing) return;
  int mask = trackMask & 0xff;
  for (int before = 0; before != mask;) {
    before = mask;
    mask = links.Closure(mask);
    for (int a = 0; a < kGlobalTrack; ++a) {
      for (int b = 0; b < kGlobalTrack; ++b) {
        if ((mask >> a & 1) && links.SharesArpeggiator(a, b)) mask |= 1 << b;
      }
    }
  }
  preview.Play(mask, pitch, velocity);
}

}  // namespace zarvine
