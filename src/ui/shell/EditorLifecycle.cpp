// What happens while the editor opens, idles and closes.
#include "framework/graphics/IGraphics.h"
#include "plugin/Zarvine.h"
#include "ui/main/ForwardingKeyboardControl.h"
#include "ui/shell/EditorPlugin.h"

namespace zarvine {

void Zarvine::OnUIOpen() { gEditorPlugin = this; }

void Zarvine::OnUIClose() {
  offlineRender.Stop();  // who waits for its end goes with the window
  Zarvine* self = this;
  gEditorPlugin.compare_exchange_strong(self, nullptr);
  waveforms.wantedOscillators = waveforms.wantedTracks = 0;
  ReleaseComputerKeyboardNotes();
  KeepEditorSize();
  panels.macroPanel = panels.performancePanel = nullptr;
  editor = {};
  linkMode = {};
  envelopePreviews = {};
  WriteSettingsFile();
}

void Zarvine::OnIdle() {
  for (ZarvineDSP& engine : engines) engine.sample.FreeUnused();
  if (recording.IsFull()) SaveRecording();
  ServeRequests(requests.TakeAll());
  ShowAutomatedParams();
  if (editor.keyboard) editor.keyboard->UpdateLitKeys();
  envelopePreviews.EndOld(history.paramGroupOpen);
}

void Zarvine::ServeRequests(uint32_t asked) {
  if (asked & kReleasePressedKeys) ReleaseComputerKeyboardNotes();
  if (!editor.keyboard) return;
  if (asked & kReleasePressedKeys) editor.keyboard->ReleaseHeldKeys();
  if (asked & kRedrawKeyboards) editor.keyboard->SetDirty(false);
}

bool Zarvine::HasKeyboardFocus() { return GetUI() && GetUI()->IsTextEntryOpen(); }

}  // namespace zarvine
