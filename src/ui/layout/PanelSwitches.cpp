// What the buttons of the top bar switch, in its full and in its small form.
#include "engine/fx/PedalBoard.h"
#include "persistence/PanelState.h"
#include "plugin/Settings.h"
#include "plugin/Zarvine.h"
#include "ui/main/PanicFlashOverlay.h"
#include "ui/modulation/MacroOverlay.h"
#include "ui/overlays/SpectralDisplayOverlay.h"
#include "ui/shell/Editor.h"

namespace zarvine {

void Editor::CycleTopPanel(int steps) {
  constexpr int kForms = 3;
  int& form = plugin.settings.hideTopPanel;
  form = (form + steps) % kForms;
  if (form == 0) {
    macroOverlay->Hide(true);  // the full top bar has them
    altLatched = false;        // but no ALT button, that would show why all oscillators follow
    if (!plugin.IsStandalone()) plugin.settings.hideBottomPanel = false;  // nor one for the keys
  }
  plugin.WriteSettingsFile();
  Layout();
}

void Editor::ToggleBottomPanel() {
  plugin.settings.hideBottomPanel = !plugin.settings.hideBottomPanel;
  plugin.panels.bigKeysMode = false;
  plugin.WriteSettingsFile();
  Layout();
}

void Editor::ToggleMacroPanel() {
  macroOverlay->Hide(!macroOverlay->IsHidden());
  Layout();
}

void Editor::ToggleSpectrometer() {
  auto* spectrometer = Find<SpectralDisplayOverlay>();
  ShowOverlay(spectrometer, spectrometer->IsHidden());
}

void Editor::PressFxButton(bool bypass) {
  const bool bypassed = plugin.pedals.IsBypassed();
  if (!bypass && !bypassed) return ToggleFxBoard();
  plugin.pedals.SetBypassed(!bypassed);
  RedrawAll();
}

void Editor::Panic() {
  plugin.Panic();
  panicFlashOverlay->Flash();
  RedrawAll();
}

}  // namespace zarvine
