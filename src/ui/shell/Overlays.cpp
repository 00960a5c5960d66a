// What covers the oscillators' blocks: which of it is open, and how it opens and closes.
#include <algorithm>

#include "persistence/PanelState.h"
#include "plugin/Zarvine.h"
#include "ui/kit/AboutOverlayControl.h"
#include "ui/kit/AnnouncerOverlay.h"
#include "ui/main/PluginScrollControl.h"
#include "ui/main/SettingsOverlay.h"
#include "ui/main/WheelSettingsOverlay.h"
#include "ui/modulation/LinkMatrixOverlay.h"
#include "ui/modulation/PerformanceOverlay.h"
#include "ui/oscillator/CustomWaveEditor.h"
#include "ui/routing/FXOverlay.h"
#include "ui/routing/RoutingMatrixOverlay.h"
#include "ui/shell/Editor.h"
#include "ui/shell/SequencerView.h"

namespace zarvine {

// Overlays that are open but leave the blocks visible don't count here; IsModalOverlayOpen counts
// them too.
bool Editor::IsAnyOverlayOpen() const {
  return std::any_of(overlays.begin(), overlays.end(), [](const Overlay* overlay) {
    return !overlay->IsHidden() && overlay->CoversBlocks();
  });
}

// Asks about links, not about covering: an open overlay that allows them doesn't count, even if it
// hides the blocks.
bool Editor::IsBlockingOverlayVisible() const {
  return std::any_of(overlays.begin(), overlays.end(), [](const Overlay* overlay) {
    return !overlay->IsHidden() && !overlay->AllowsLinks();
  });
}

// The blocks' controls, the corner and the small top bar give way to overlays, so all are placed
// anew; a link under way ends.
void Editor::ShowOverlay(Overlay* overlay, bool show) {
  // The layout comes last, since it depends on what is shown by then. Hiding an overlay leaves the
  // others as they are.
  CloseTransients();
  if (show) overlay->CloseOthers();
  overlay->Hide(!show);
  Layout();
}

// Docked panels take room beside the blocks, so opening one closes no overlay, but the insets
// change and call for a new layout.
void Editor::ShowPanel(DockedPanel* panel, bool show) {
  CloseTransients();
  panel->Hide(!show);
  Layout();
}

void Editor::ClosePerformancePanel() {
  // A panel that is already closed must not end a link begun elsewhere.
  if (performancePanel->IsHidden()) return;
  performancePanel->Hide(true);
  CancelLinkMode();
}

void Editor::ShowWaveEditor(int oscillator, int lfo) {
  // The target is set first, so the editor never appears with the previous one.
  waveEditor->SetTarget(oscillator, lfo);
  ShowOverlay(waveEditor, true);
}

void Editor::ShowMidiSequencer() {
  // Done before ShowOverlay, whose layout then already reckons without the focus.
  plugin.ClearOscillatorFocus();
  ShowOverlay(sequencer, true);
}

void Editor::HideMidiSequencer() { ShowOverlay(sequencer, false); }

void Editor::HideMidiSequencerAndScrollTo(int oscillator) {
  // A number out of range changes nothing: the sequencer stays open too.
  if (oscillator < 0 || oscillator >= kOscillators) return;
  HideMidiSequencer();
  scroll->ScrollToOscillator(oscillator);
}

void Editor::ShowRoutingMatrix(int oscillator) {
  ShowOverlay(routingMatrix, true);
  routingMatrix->ShowOscillator(oscillator);
}

void Editor::ToggleSettingsOverlay() {
  // The values are read on opening only. IsHidden still gives the old state in the next line,
  // which is what makes this a toggle.
  if (settingsPanel->IsHidden()) settingsPanel->LoadFromPlugin();
  ShowOverlay(settingsPanel, settingsPanel->IsHidden());
}

void Editor::ToggleNewsPanel() {
  if (news->IsHidden()) news->FetchNews();
  ShowOverlay(news, news->IsHidden());
}

void Editor::ToggleFxBoard() {
  // While one of these is open the button brings up the board, even if it was shown already, and
  // doesn't close it.
  const bool covered =
      !linkMatrix->IsHidden() || !routingMatrix->IsHidden() || !sequencer->IsHidden();
  ShowOverlay(fxBoard, covered || fxBoard->IsHidden());
}

void Editor::SetBigKeysMode(bool on) {
  // Without a piano roll neither the flag nor the layout changes.
  if (!pianoRoll) return;
  plugin.panels.bigKeys = on;
  Layout();
}

}  // namespace zarvine
