// The keys of the arrangement's window.
#include "persistence/PanelState.h"
#include "plugin/Transport.h"
#include "plugin/Zarvine.h"
#include "sequencer/MidiSeqOverlay.h"
#include "ui/main/SettingsOverlay.h"
#include "ui/routing/FXOverlay.h"
#include "ui/shell/Editor.h"

namespace zarvine {

bool MidiSeqOverlay::TakeKey(const IKeyPress& key) {
  Editor& editor = EditorOf(*this);
  if (!IsHidden() && importDialog.IsOpen()) {
    const bool imports = key.code == IKeyPress::kEnter && importDialog.assignment.Count() > 0;
    if (imports) ApplyMidiImport();
    if (key.code == IKeyPress::kEscape) importDialog.Close();
    SetDirty(false);
    return true;
  }
  const bool isOutOfSight =
      IsHidden() || !editor.settingsOverlay->IsHidden() || !editor.fxOverlay->IsHidden();
  if (key.code == IKeyPress::kSpace && !key.C && !key.A) {
    const bool isPlaying = editor.plugin.transport.playing;
    if (isOutOfSight && !isPlaying && !edit.recorder.IsAnythingArmed()) return false;
    isPlaying ? edit.transport.StopPlayback() : edit.transport.StartPlayback();
    return true;
  }
  if (isOutOfSight || editor.graphics.PopupOwner()) return false;

  const bool control = key.C && !key.A, plain = !key.C && !key.A;
  const bool deletes = key.code == IKeyPress::kDelete || key.code == IKeyPress::kBackspace ||
                       (plain && key.code == 'X');
  const bool isCommand = control && (key.code == 'J' || key.code == 'C' || key.code == 'V');
  if (!deletes && !isCommand && key.code != IKeyPress::kEscape) return false;
  pointer.Cancel();  // what it drags may be gone afterwards
  if (deletes) {
    edit.DeleteSelection(VisibleBeats());
  } else if (key.code == 'J') {
    if (edit.CanJoin()) edit.JoinSelection();
  } else if (key.code == 'C') {
    edit.clipboard.CopySelection();
  } else if (key.code == 'V') {
    edit.clipboard.PasteSelection();
  } else if (edit.laneDrawMode || edit.selectingTracks) {
    (edit.laneDrawMode ? edit.laneDrawMode : edit.selectingTracks) = false;
    edit.TellWindow();
  } else if (edit.noteEditorOpen) {
    edit.CloseNoteEditor();
  } else {
    return false;
  }
  return true;
}

}  // namespace zarvine
