// What happens while the editor opens, idles and closes.
#include <cstring>
#include <utility>

#include "engine/ZarvineDSP.h"
#include "media/MicTake.h"
#include "persistence/Autosave.h"
#include "plugin/HeldKeys.h"
#include "plugin/LiveRecording.h"
#include "plugin/LiveWaveformRing.h"
#include "plugin/OfflineRender.h"
#include "plugin/PreviewSound.h"
#include "plugin/Settings.h"
#include "plugin/Zarvine.h"
#include "songedit/ArrangementEditor.h"
#include "ui/layout/EditorIdle.h"
#include "ui/main/ForwardingKeyboardControl.h"
#include "ui/main/MobilePianoRollOverlay.h"
#include "ui/oscillator/CustomWaveEditor.h"
#include "ui/oscillator/ModulatableKnob.h"
#include "ui/overlays/ImageSampleOverlay.h"
#include "ui/overlays/SampleSlicerOverlay.h"
#include "ui/routing/FXOverlay.h"
#include "ui/routing/RoutingMatrixOverlay.h"
#include "ui/shell/ControlTags.h"
#include "ui/shell/Editor.h"
#include "ui/shell/SequencerView.h"

namespace zarvine {

Editor::Editor(Zarvine& instrument, IGraphics& context)
    : plugin(instrument),
      graphics(context),
      arrangement(std::make_unique<ArrangementEditor>(instrument)),
      idle(std::make_unique<EditorIdle>(*this)) {
  plugin.openProject = arrangement.get();
  plugin.paramFollower = this;
}
Editor::~Editor() = default;

Zarvine& PluginOf(const IControl& control) { return static_cast<Zarvine&>(*control.GetDelegate()); }
Editor& EditorOf(const IControl& control) { return *PluginOf(control).editor; }

void Zarvine::OnUIOpen() {
  // Only the program's own window goes back to the whole screen, once it stands.
  const bool wasFullScreen = std::exchange(settings.fullScreen, false);
  editor->idle->entersFullScreen = wasFullScreen && IsStandalone();
  if (wasFullScreen) editor->KeepSize();  // else it may have been cut to this screen
  heldKeys.unseen = false;
}

void Zarvine::OnUIClose() {
  offlineRender.Stop();  // who waits for its end goes with the window
  waveforms.wantedOscillators = waveforms.wantedTracks = 0;
  editor->idle->SetUnseen(true);
  openProject = nullptr;
  if (heldKeys.RecordTracks() >= 0) SetRecordTrackMask(-1);  // no track is selected any more
  unsavedTakes.isAsking = false;                             // the next window asks again
  editor->KeepSize();
  editor->idle->screenFit.GiveBack(editor->graphics, settings);
  paramFollower = nullptr;
  editor.reset();
  WriteSettingsFile();
  WriteAutosave();
}

void Zarvine::OnIdle() {
  if (stateModified.TakeNews()) {
    autosave.hasChanged = true;
    Instance().host->StateChanged();
  }
  AutosaveTick(editor && editor->linkMode.IsDragging());
  for (ZarvineDSP& engine : engines) engine.sample.FreeUnused();
  if (recording.IsFull()) SaveRecording();
  // Its video would come over what is being made for an oscillator.
  const bool isMakingSample = editor && !(editor->Find<SampleSlicerOverlay>()->IsHidden() &&
                                          editor->Find<ImageSampleOverlay>()->IsHidden());
  if (!isMakingSample) UseFinishedSlices();
  if (editor) {
    editor->idle->Tick();
  } else {
    ShowAutomatedParams();  // undo compares with what was shown
    // A new editor shows everything as it is.
    if (requests.TakeAll() & kTellHost) DirtyParametersFromUI();
  }
}

// A host may tell the range of the pitch bend.
bool Zarvine::OnMessage(int tag, int controlTag, int size, const void* data) {
  constexpr int kPitchBendRange = 3;
  int32_t semitones = 0;
  if (tag != 0 || controlTag != kPitchBendRange || size != int(sizeof semitones) || !data) {
    return false;
  }
  std::memcpy(&semitones, data, sizeof semitones);
  PasteParam(kParamPitchBendRange, semitones);
  return false;
}

bool Zarvine::HasKeyboardFocus() { return GetUI() && GetUI()->IsTextEntryOpen(); }

void Editor::RefreshAfterStateLoad() {
  if (auto* menu = dynamic_cast<PreviewingMenu*>(graphics.PopupOwner())) menu->OnStateLoaded();
  graphics.CancelPresses();  // a drag would go on from the values before
  CancelLinkMode();
  keyboardControl->ReleaseHeldKeys();
  if (pianoRollOverlay) pianoRollOverlay->ReleaseHeldKeys();
  plugin.SendCurrentParamValuesFromDelegate();
  UpdateLinks();
  for (Overlay* overlay : overlays) overlay->OnSoundLoaded();
  Layout();
}

void Editor::ServeRequests(uint32_t requests) {
  if (requests == 0) return;
  if (requests & kTellHost) plugin.DirtyParametersFromUI();
  if (requests & kReleasePressedKeys) {
    computerKeyboard.ReleaseAll();
    keyboardControl->ReleaseHeldKeys();
    if (pianoRollOverlay) pianoRollOverlay->ReleaseHeldKeys();
  }
  if (requests & kRefreshAfterLoad) return RefreshAfterStateLoad();
  if (requests & kRedrawModulation) UpdateLinks();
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
  constexpr uint32_t kEverywhere =
      kRedrawAll | kRedrawModulation | kRedrawBlendKnobs | kRedrawLoopMarkers;
  if (requests & kEverywhere) RedrawAll();
}

}  // namespace zarvine
