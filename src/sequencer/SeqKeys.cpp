// The keys of the arrangement's window.
#include "persistence/PanelState.h"
#include "plugin/Transport.h"
#include "plugin/Zarvine.h"
#include "sequencer/MidiSeqOverlay.h"
#include "ui/main/SettingsOverlay.h"
#include "ui/routing/FXOverlay.h"
#include "ui/shell/Editor.h"

namespace zarvine {

namespace {

enum class Command { kNone, kDelete, kJoin, kCopy, kPaste, kLeave };

Command CommandOf(const IKeyPress& key) {
  const bool isControl = key.C && !key.A;
  switch (key.code) {
    case IKeyPress::kDelete:
    case IKeyPress::kBackspace:
      return Command::kDelete;
    case 'J':
      return isControl ? Command::kJoin : Command::kNone;
    case 'C':
      return isControl ? Command::kCopy : Command::kNone;
    case 'V':
      return isControl ? Command::kPaste : Command::kNone;
    case IKeyPress::kEscape:
      return Command::kLeave;
    default:
      return Command::kNone;
  }
}

// False: nothing was open that could be left.
bool LeaveMode(ArrangementEditor& edit) {
  if (edit.laneDrawMode || edit.selectingTracks) {
    (edit.laneDrawMode ? edit.laneDrawMode : edit.selectingTracks) = false;
    edit.TellWindow();
    return true;
  }
  if (!edit.noteEditorOpen) return false;
  edit.CloseNoteEditor();
  return true;
}

}  // namespace

bool MidiSeqOverlay::TakeKey(const IKeyPress& key) {
  if (!IsHidden() && importDialog.IsOpen()) {
    const bool imports = key.code == IKeyPress::kEnter && importDialog.assignment.Count() > 0;
    if (imports) ApplyMidiImport();
    if (key.code == IKeyPress::kEscape) importDialog.Close();
    SetDirty(false);
    return true;
  }
  const Editor& editor = EditorOf(*this);
  const bool isOutOfSight =
      IsHidden() || !editor.settingsOverlay->IsHidden() || !editor.fxOverlay->IsHidden();
  if (key.code == IKeyPress::kSpace && !key.C && !key.A) {
    const bool isPlaying = editor.plugin.transport.playing;
    if (isOutOfSight && !isPlaying && !edit.recorder.IsAnythingArmed()) return false;
    isPlaying ? edit.transport.StopPlayback() : edit.transport.StartPlayback();
    return true;
  }
  const Command command = CommandOf(key);
  if (command == Command::kNone || isOutOfSight || editor.graphics.PopupOwner()) return false;
  pointer.Cancel();  // what it drags may be gone afterwards
  switch (command) {
    case Command::kNone:
      break;
    case Command::kDelete:
      edit.DeleteSelection(VisibleBeats());
      break;
    case Command::kJoin:
      if (edit.CanJoin()) edit.JoinSelection();
      break;
    case Command::kCopy:
      edit.clipboard.CopySelection();
      break;
    case Command::kPaste:
      edit.clipboard.PasteSelection();
      break;
    case Command::kLeave:
      return LeaveMode(edit);
  }
  return true;
}

}  // namespace zarvine
