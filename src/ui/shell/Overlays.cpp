// What covers the oscillators' blocks: which of it is open, and how it opens and closes.
#include "plugin/AllThemes.h"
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

namespace {

bool IsShown(const IControl* control) { return control && !control->IsHidden(); }

}  // namespace

bool Editor::IsAnyOverlayOpen() const {
  return IsBlockingOverlayVisible() || IsShown(linkMatrix) || IsShown(routingMatrix) ||
         IsShown(sequencer);
}

bool Editor::IsBlockingOverlayVisible() const {
  return IsShown(about) || IsShown(waveEditor) || IsShown(settingsPanel) ||
         IsShown(wheelSettings) || IsShown(news);
}

// The blocks' controls, the corner and the small top bar give way to overlays, so all are placed
// anew; a link under way ends.
void Editor::ShowOverlay(IControl* overlay, bool show) {
  CloseTransients();
  overlay->Hide(!show);
  if (show && overlay == waveEditor && IsShown(performancePanel)) {
    performancePanel->Hide(true);  // it would lie over the wave
    CancelLinkMode();
  }
  Layout();
}

void Editor::ShowMidiSequencer() {
  plugin.ClearOscillatorFocus();
  routingMatrix->Hide(true);
  ShowOverlay(sequencer, true);
}

void Editor::HideMidiSequencer() { ShowOverlay(sequencer, false); }

void Editor::HideMidiSequencerAndScrollTo(int oscillator) {
  if (oscillator < 0 || oscillator >= kOscillators) return;
  HideMidiSequencer();
  scroll->ScrollToOscillator(oscillator);
}

void Editor::ShowRoutingMatrix(int oscillator) {
  sequencer->Hide(true);
  ShowOverlay(routingMatrix, true);
  routingMatrix->ShowOscillator(oscillator);
}

void Editor::ToggleSettingsOverlay() {
  if (settingsPanel->IsHidden()) settingsPanel->LoadFromPlugin();
  ShowOverlay(settingsPanel, settingsPanel->IsHidden());
}

void Editor::ToggleNewsPanel() {
  if (news->IsHidden()) news->FetchNews();
  ShowOverlay(news, news->IsHidden());
}

// What lies over the board gives way to it.
void Editor::ToggleFxBoard() {
  bool covered = false;
  for (IControl* cover : {static_cast<IControl*>(linkMatrix), static_cast<IControl*>(routingMatrix),
                          static_cast<IControl*>(sequencer)}) {
    if (!IsShown(cover)) continue;
    cover->Hide(true);
    covered = true;
  }
  ShowOverlay(fxBoard, covered || fxBoard->IsHidden());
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
