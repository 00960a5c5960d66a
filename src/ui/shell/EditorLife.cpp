// What happens while the editor opens, idles and closes.
#include "plugin/Zarvine.h"
#include "ui/main/ForwardingKeyboardControl.h"
#include "ui/main/MobilePianoRollOverlay.h"
#include "ui/shell/ControlTags.h"
#include "ui/shell/Editor.h"
#include "ui/shell/EditorPlugin.h"

namespace zarvine {

Editor::Editor(Zarvine& instrument, IGraphics& context) : plugin(instrument), graphics(context) {}
Editor::~Editor() = default;

Zarvine& PluginOf(const IControl& control) { return static_cast<Zarvine&>(*control.GetDelegate()); }
Editor& EditorOf(const IControl& control) { return *PluginOf(control).editor; }

void Zarvine::OnUIOpen() { gEditorPlugin = this; }

void Zarvine::OnUIClose() {
  offlineRender.Stop();  // who waits for its end goes with the window
  Zarvine* self = this;
  gEditorPlugin.compare_exchange_strong(self, nullptr);
  waveforms.wantedOscillators = waveforms.wantedTracks = 0;
  ReleaseComputerKeyboardNotes();
  KeepEditorSize();
  editor.reset();
  WriteSettingsFile();
  WriteAutosave();
}

void Zarvine::OnIdle() {
  AutosaveTick(editor && editor->linkMode.IsDragging());
  for (ZarvineDSP& engine : engines) engine.sample.FreeUnused();
  if (recording.IsFull()) SaveRecording();
  if (editor) {
    editor->idle.Tick();
  } else {
    ShowAutomatedParams();  // undo compares with what was shown
    requests.TakeAll();  // a new editor shows everything as it is
  }
}

bool Zarvine::HasKeyboardFocus() { return GetUI() && GetUI()->IsTextEntryOpen(); }

void Editor::ServeRequests(uint32_t requests) {
  if (requests == 0) return;
  if (requests & kReleasePressedKeys) {
    plugin.ReleaseComputerKeyboardNotes();
    keyboard->ReleaseHeldKeys();
    if (pianoRoll) pianoRoll->ReleaseHeldKeys();
  }
  const auto redraw = [&](uint32_t request, std::initializer_list<int> tags) {
    if (!(requests & request)) return;
    for (const int tag : tags) {
      if (IControl* control = graphics.GetControlWithTag(tag)) control->SetDirty(false);
    }
  };
  redraw(kRedrawHistory, {kTagUndo, kTagRedo, kTagCompactUndo, kTagCompactRedo});
  redraw(kRedrawPresetName, {kTagPresetDisplay});
  redraw(kRedrawKeyboards, {kTagKeyboard, kTagPianoRoll});
  redraw(kRedrawHold, {kTagHold});
  redraw(kRedrawTransport, {kTagMidiSeq});
  for (int o = 0; o < kOscillators; ++o) {
    redraw(kRedrawNoteMasks, {kTagNoteMask + o, kTagNoteHighlight + o});
    if (requests & kRedrawWaveforms) {
      oscillatorDisplays[size_t(o)]->SetDirty(false);
      waveformMenus[size_t(o)]->SetDirty(false);
    }
  }
  for (int o = 0; (requests & kRefreshAfterLoad) && o < kOscillators; ++o) {
    UpdateOscillatorSectionVisibility(o);
  }
  constexpr uint32_t kEverywhere =
      kRefreshAfterLoad | kRedrawAll | kRedrawModulation | kRedrawBlendKnobs | kRedrawLoopMarkers;
  if (requests & kEverywhere) RedrawAll();
}

}  // namespace zarvine
