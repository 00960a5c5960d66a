// What covers the oscillators' blocks: which of it is open, and how it opens and closes.
#include "plugin/Zarvine.h"
#include "ui/main/AboutOverlayControl.h"
#include "ui/main/AnnouncerOverlay.h"
#include "ui/main/PluginScrollControl.h"
#include "ui/main/SettingsOverlay.h"
#include "ui/main/WheelSettingsOverlay.h"
#include "ui/modulation/LinkMatrixOverlay.h"
#include "ui/oscillator/CustomWaveEditor.h"
#include "ui/routing/FXOverlay.h"
#include "ui/routing/RoutingMatrixOverlay.h"
#include "ui/shell/Editor.h"
#include "ui/shell/SequencerView.h"

namespace zarvine {

namespace {

bool IsShown(const IControl* control) { return control && !control->IsHidden(); }

}  // namespace

bool Editor::IsAnyOverlayOpen() {
  return IsBlockingOverlayVisible() || IsShown(linkMatrix) || IsShown(routingMatrix) ||
         IsShown(sequencer);
}

bool Editor::IsBlockingOverlayVisible() const {
  return IsShown(about) || IsShown(waveEditor) || IsShown(settingsPanel) ||
         IsShown(wheelSettings) || IsShown(news);
}

void Editor::ShowInPanelArea(IControl* overlay, bool show) {
  overlay->SetTargetAndDrawRECTs(PanelAreaRect());
  overlay->Hide(!show);
  scroll->UpdateChildLayout(true);
  RedrawAll();
}

void Editor::ShowMidiSequencer() {
  routingMatrix->Hide(true);
  ShowInPanelArea(sequencer, true);
}

void Editor::HideMidiSequencer() { ShowInPanelArea(sequencer, false); }

void Editor::HideMidiSequencerAndScrollTo(int oscillator) {
  if (oscillator < 0 || oscillator >= kOscillators) return;
  HideMidiSequencer();
  scroll->ScrollToOscillator(oscillator);
}

void Editor::ShowRoutingMatrix(int /*oscillator*/) {
  sequencer->Hide(true);
  ShowInPanelArea(routingMatrix, true);
}

void Editor::ToggleSettingsOverlay() {
  settingsPanel->Hide(!settingsPanel->IsHidden());
  Layout();
}

void Editor::ToggleNewsPanel() {
  news->Hide(!news->IsHidden());
  Layout();
}

void Editor::ToggleFxBoard() {
  fxBoard->Hide(!fxBoard->IsHidden());
  Layout();
}

void Editor::SetBigKeysMode(bool on) {
  if (!pianoRoll) return;
  plugin.panels.bigKeys = on;
  Layout();
}

void Editor::SayNotHereYet(const std::string& what) {
  graphics.ShowMessageBox(what + " is not part of this version yet.", "Zarvine");
}

}  // namespace zarvine
