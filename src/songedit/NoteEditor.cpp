// Between the arrangement and the notes of one item.
#include "plugin/Reach.h"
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
  const int heard = ReachFrom(trackMask & 0xff, kGlobalTrack, [this](int a, int b) {
    return links.AreLinked(a, b) || links.SharesArpeggiator(a, b);
  });
  preview.Play(heard, pitch, velocity);
}

}  // namespace zarvine
