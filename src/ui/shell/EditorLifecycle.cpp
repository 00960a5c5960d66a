// What happens while the editor opens, idles and closes.
#include "plugin/Zarvine.h"
#include "ui/shell/EditorPlugin.h"

namespace zarvine {

void Zarvine::OnUIOpen() { gEditorPlugin = this; }

void Zarvine::OnUIClose() {
  Zarvine* self = this;
  gEditorPlugin.compare_exchange_strong(self, nullptr);
  waveforms.wantedOscillators = waveforms.wantedTracks = 0;
  panels.macroPanel = panels.performancePanel = nullptr;
  linkMode = {};
  WriteSettingsFile();
}

void Zarvine::OnIdle() {
  for (ZarvineDSP& engine : engines) engine.sample.FreeUnused();
  requests.TakeAll();
}

}  // namespace zarvine
