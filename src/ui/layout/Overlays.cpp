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

bool Editor::IsAnyOverlayOpen() const {
  return std::any_of(overlays.begin(), overlays.end(), [](const Overlay* overlay) {
    return !overlay->IsHidden() && overlay->CoversBlocks();
  });
}

bool Editor::IsBlockingOverlayVisible() const {
  return std::any_of(overlays.begin(), overlays.end(), [](const Overlay* overlay) {
    return !overlay->IsHidden() && !overlay->AllowsLinks();
  });
}

// The blocks' controls, the corner and the small top bar give way to overlays, so all are placed
// anew; a link under way ends.
void Editor::ShowOverlay(Overlay* overlay, bool show) {
  CloseTransients();
  if (show) overlay->CloseOthers();
  overlay->Hide(!show);
  Layout();
}

void Editor::ShowPanel(DockedPanel* panel, bool show) {
  CloseTransients();
  panel->Hide(!show);
  Layout();
}

void Editor::ClosePerformancePanel() {
  if (performanceOverlay->IsHidden()) return;
  performanceOverlay->Hide(true);
  CancelLinkMode();
}

void Editor::ShowWaveEditor(int oscillator, int lfo) {
  customWaveEditor->SetTarget(oscillator, lfo);
  ShowOverlay(customWaveEditor, true);
}

void Editor::ShowMidiSequencer() {
  plugin.ClearOscillatorFocus();
  ShowOverlay(midiSeqOverlay, true);
}

void Editor::HideMidiSequencer() { ShowOverlay(midiSeqOverlay, false); }

void Editor::HideMidiSequencerAndScrollTo(int oscillator) {
  if (oscillator < 0 || oscillator >= kOscillators) return;
  HideMidiSequencer();
  scrollControl->ScrollToOscillator(oscillator);
}

void Editor::ShowRoutingMatrix(int oscillator) {
  ShowOverlay(routingMatrixOverlay, true);
  routingMatrixOverlay->ShowOscillator(oscillator);
}

void Editor::ToggleSettingsOverlay() {
  if (settingsOverlay->IsHidden()) settingsOverlay->LoadFromPlugin();
  ShowOverlay(settingsOverlay, settingsOverlay->IsHidden());
}

void Editor::ToggleNewsPanel() {
  if (announcerOverlay->IsHidden()) announcerOverlay->FetchNews();
  ShowOverlay(announcerOverlay, announcerOverlay->IsHidden());
}

void Editor::ToggleFxBoard() {
  const bool covered = !linkMatrixOverlay->IsHidden() || !routingMatrixOverlay->IsHidden() ||
                       !midiSeqOverlay->IsHidden();
  ShowOverlay(fxOverlay, covered || fxOverlay->IsHidden());
}

void Editor::SetBigKeysMode(bool on) {
  if (!pianoRollOverlay) return;
  plugin.panels.bigKeysMode = on;
  Layout();
}

}  // namespace zarvine
