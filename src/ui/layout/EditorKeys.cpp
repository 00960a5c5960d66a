// Keys that mean the same wherever the pointer is, in the order in which they are looked at. What
// is left goes to the control under the pointer, and then to the notes of the computer keyboard.
#include "persistence/History.h"
#include "persistence/PanelState.h"
#include "plugin/Settings.h"
#include "plugin/Zarvine.h"
#include "ui/kit/AboutOverlayControl.h"
#include "ui/kit/AnnouncerOverlay.h"
#include "ui/main/PluginScrollControl.h"
#include "ui/modulation/LinkMatrixOverlay.h"
#include "ui/routing/FXOverlay.h"
#include "ui/shell/Editor.h"
#include "ui/shell/HintOverlay.h"
#include "ui/shell/SequencerView.h"

namespace zarvine {

bool Zarvine::OnKeyDown(const iplug::IKeyPress& key) {
  return (editor && editor->TakeKey(key)) || PluginBase::OnKeyDown(key);
}

bool Editor::TakeKey(const IKeyPress& key) {
  if (graphics.GetMessageBox().IsOpen() || graphics.IsTextEntryOpen()) return false;
  const bool isEscape = key.code == IKeyPress::kEscape;
  if (isEscape && graphics.PopupOwner()) return false;  // the open menu takes it
  for (size_t i = overlays.size(); i-- > 0;) {
    Overlay* overlay = overlays[i];
    if (overlay->IsHidden()) continue;
    if (overlay->TakeKey(key)) return true;
    if (!isEscape) continue;
    ShowOverlay(overlay, false);
    return true;
  }
  if (isEscape && hintOverlay->IsHelpMode()) {
    hintOverlay->SetHelpMode(false);
    return true;
  }
  if (isEscape && plugin.panels.bigKeysMode) {
    SetBigKeysMode(false);
    return true;
  }
  const bool startsOrStops = key.code == ' ';  // the arrangement behind the blocks
  if (startsOrStops && midiSeqOverlay->IsHidden() && midiSeqOverlay->TakeKey(key)) return true;
  const bool togglesFullScreen =
      isEscape ? plugin.settings.fullScreen : key.C && !key.A && key.code == IKeyPress::kEnter;
  if (togglesFullScreen) {
    ToggleFullScreen();
    return true;
  }
  if (!key.C || key.A || (key.code != 'Z' && key.code != 'Y')) return false;
  // An open menu brings back what was there before, so it goes first.
  if (graphics.PopupOwner()) {
    graphics.GetPopupPresenter()->OnKeyDown(0, 0, {.code = IKeyPress::kEscape, .text = ""});
  }
  return key.code == 'Y' || key.S ? plugin.history.Redo() : plugin.history.Undo();
}

}  // namespace zarvine
