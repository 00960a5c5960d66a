// The bars around the timeline.
#include "plugin/Zarvine.h"
#include "sequencer/MidiSeqOverlay.h"
#include "sequencer/gestures/HeaderGestures.h"
#include "sequencer/gestures/NoteGestures.h"
#include "sequencer/gestures/Press.h"
#include "sequencer/gestures/ViewGestures.h"
#include "ui/shell/Editor.h"

namespace zarvine {

bool PressReader::TakeToolbar() {
  if (IsOn(mLayout.doneButtonRect)) {
    mEdit.noteEditorOpen ? mEdit.CloseNoteEditor() : EditorOf(mView).HideMidiSequencer();
  } else if (IsOn(mLayout.playButtonRect)) {
    mEdit.playing ? mEdit.transport.StopPlayback() : mEdit.transport.StartPlayback();
  } else if (mEdit.noteEditorOpen && IsOn(mLayout.velocityStripRect)) {
    if (mEdit.BeforeEdit() && mEdit.ActiveItem()) Start<VelocityDrag>();
  } else if (!mEdit.noteEditorOpen && IsOn(mLayout.clearButtonRect)) {
    mView.menus.ShowClearMenu();
  } else if (IsOn(mLayout.lengthButtonRect)) {
    mView.menus.EditLength();
  } else if (IsOn(mLayout.mirrorButtonRect)) {
    mEdit.noteEditorOpen ? mEdit.MirrorNotes() : mEdit.MirrorItems();
  } else if (IsOn(mLayout.stepButtonRect)) {
    mEdit.recorder.ToggleStepRecording();
  } else if (!mEdit.noteEditorOpen && IsOn(mLayout.recButtonRect)) {
    if (mPress.mod.R) {
      mView.menus.ShowSnapMenu();
    } else {
      Start<ButtonTap>(
          mLayout.recButtonRect, [&edit = mEdit] { edit.recorder.PressRecord(); },
          [&view = mView] { view.menus.ShowSnapMenu(); });
    }
  } else {
    return false;
  }
  return true;
}

bool PressReader::TakeBottomBar() {
  const auto toggleTool = [this](SeqEditTool tool) {
    mEdit.editTool = mEdit.editTool == tool ? kToolEdit : tool;
    if (mEdit.editTool == kToolSelect) {
      mEdit.selectingTracks = false;
      const int track = mEdit.activeTrack;
      if (SeqModel::IsOscTrack(track)) mEdit.selectedTrackMask = 1 << track;
      mEdit.recorder.SyncRecordArmToPlugin();
    }
    mEdit.TellWindow();
  };
  if (IsOn(mLayout.selectButtonRect)) {
    toggleTool(kToolSelect);
  } else if (IsOn(mLayout.eraseButtonRect)) {
    toggleTool(kToolErase);
  } else if (IsOn(mLayout.copyButtonRect)) {
    mEdit.clipboard.CopySelection();
  } else if (IsOn(mLayout.pasteButtonRect)) {
    mEdit.clipboard.PasteSelection();
  } else if (IsOn(mLayout.joinButtonRect)) {
    if (mEdit.CanJoin()) mEdit.JoinSelection();
  } else if (IsOn(mLayout.importButtonRect)) {
    // The dialog opens as the button is released: behind it the release would get lost.
    Start<ButtonTap>(mLayout.importButtonRect, [&view = mView] { view.ChooseMidiFile(); });
  } else if (IsOn(mLayout.renderButtonRect)) {
    if (mView.renders.IsRunning()) {
      mView.CancelRender();
    } else {
      Start<ButtonTap>(mLayout.renderButtonRect, [&view = mView] { view.menus.ShowRenderMenu(); });
    }
  } else {
    return IsOn(mLayout.bottomBarRect);
  }
  return true;
}

bool PressReader::TakeScrollBar() {
  if (IsOn(mLayout.hScrollTrackRect)) return Start<TimeScroll>();
  return IsOn(mLayout.vScrollTrackRect) && Start<TrackScroll>();
}

// The right button does nothing on the timeline.
bool PressReader::IsOutside() const { return !IsOn(mLayout.contentRect) || mPress.mod.R; }

}  // namespace zarvine
