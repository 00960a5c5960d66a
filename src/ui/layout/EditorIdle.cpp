#include "ui/layout/EditorIdle.h"

#include <ctime>
#include <utility>

#include "engine/ZarvineDSP.h"
#include "engine/fx/PedalBoard.h"
#include "framework/core/Clock.h"
#include "persistence/History.h"
#include "persistence/PanelState.h"
#include "plugin/HeldKeys.h"
#include "plugin/ModLinks.h"
#include "plugin/PreviewSound.h"
#include "plugin/Settings.h"
#include "plugin/Transport.h"
#include "plugin/Zarvine.h"
#include "songedit/ArrangementEditor.h"
#include "ui/kit/AnnouncerOverlay.h"
#include "ui/kit/NewsClient.h"
#include "ui/main/ForwardingKeyboardControl.h"
#include "ui/main/MobilePianoRollOverlay.h"
#include "ui/main/PluginScrollControl.h"
#include "ui/main/PresetDisplayControl.h"
#include "ui/modulation/LinkMatrixOverlay.h"
#include "ui/modulation/MacroLinkOverlay.h"
#include "ui/oscillator/BlockWidget.h"
#include "ui/oscillator/ModulatableKnob.h"
#include "ui/routing/RoutingMatrixOverlay.h"
#include "ui/shell/ControlTags.h"
#include "ui/shell/Editor.h"
#include "ui/shell/HintOverlay.h"
#include "ui/shell/SequencerView.h"
#include "ui/shell/WindowSize.h"

namespace zarvine {

namespace {

void RedrawShown(IControl* control) {
  if (control && !control->IsHidden()) control->SetDirty(false);
}

}  // namespace

void EditorIdle::Tick() {
  Zarvine& plugin = mEditor.plugin;
  FollowHostsWindow();
  mEditor.ServeRequests(plugin.requests.TakeAll());
  plugin.ShowAutomatedParams();
  // A knob that is held still goes on writing its value into the arrangement.
  const int held = plugin.touchedParam;
  if (plugin.transport.playing) plugin.RecordHeldParam();
  ShowPreset();
  ShowTransport();
  ShowStateMessages();
  mEditor.envelopePreviews.EndOld(held >= 0);
  FinishOpening();
  ShowDailyNews();
  ShowSamples();
  if (plugin.settings.fullScreen) {
    screenFit.Restart();
  } else {
    screenFit.Tick(mEditor.graphics, plugin.settings);
    mEvenSize.Tick(mEditor.graphics, plugin.settings.scale);
  }
  ScrollWithDrag();
  mEditor.hintOverlay->OnIdle();
  ShowNotes();
  mEditor.PlaceCorner();
  ShowModulation();
  mEditor.arrangement->Idle();
  for (IdleListener* listener : mEditor.idleListeners) listener->OnIdleTick();
}

// Some hosts hide a window that is closed. While one is minimised it may look like that for a
// moment.
void EditorIdle::FollowHostsWindow() {
  constexpr int kPeriod = 5;  // ticks
  if (mEditor.plugin.IsStandalone() || --mTicksToLook > 0) return;
  mTicksToLook = kPeriod;
  const bool isHidden = mEditor.graphics.GetWindow()->IsHiddenByHost();
  if (std::exchange(mWasHidden, isHidden) == isHidden) SetUnseen(isHidden);
}

// What only somebody at the window can end would go on in the song of a host, and in its export.
void EditorIdle::SetUnseen(bool unseen) {
  Zarvine& plugin = mEditor.plugin;
  if (plugin.heldKeys.unseen == unseen) return;
  plugin.heldKeys.unseen = unseen;
  if (!unseen) return;
  // An open menu lets hear what it points at.
  PopupPresenter* menus = mEditor.graphics.GetPopupPresenter();
  if (menus) menus->OnKeyDown(0, 0, {.code = IKeyPress::kEscape, .text = ""});
  if (plugin.preview.currentFrame >= 0) plugin.StopPreviewPlayback();
  mEditor.graphics.CancelPresses();
  mEditor.computerKeyboard.ReleaseAll();
  if (mEditor.pianoRollOverlay) mEditor.pianoRollOverlay->ReleaseHeldKeys();
  mEditor.arrangement->LeaveWindow();
  plugin.pedals.SetBypassed(false);  // no project keeps that
  if (!plugin.heldKeys.chordRecording) return;
  const std::lock_guard lock(plugin.engineMutex);
  plugin.heldKeys.CancelChordRecording();
}

// The star behind its name, and whether its pedals are heard.
void EditorIdle::ShowPreset() {
  const Zarvine& plugin = mEditor.plugin;
  const std::pair<bool, bool> now{plugin.stateModified, plugin.pedals.HasActiveFxRouting()};
  if (std::exchange(mShownPreset, now) == now) return;
  RedrawShown(mEditor.presetDisplay);
  RedrawShown(mEditor.graphics.GetControlWithTag(kTagCompactFx));
}

void EditorIdle::ShowTransport() {
  const Transport& transport = mEditor.plugin.transport;
  const bool playing = transport.playing, content = transport.hasContent;
  if (playing == mWasPlaying && content == mHadContent) return;
  mWasPlaying = playing;
  mHadContent = content;
  RedrawShown(mEditor.graphics.GetControlWithTag(kTagMidiSeq));
}

void EditorIdle::FinishOpening() {
  constexpr int kWindowStands = 10;  // ticks
  if (mTicks == kWindowStands || ++mTicks < kWindowStands) return;
  if (std::exchange(entersFullScreen, false)) mEditor.ToggleFullScreen();
  FetchDailyNews();
}

// Once a day, in one window, and only when there are some.
void EditorIdle::FetchDailyNews() {
  Settings& settings = mEditor.plugin.settings;
  const std::string today = iplug::LocalTime("%Y-%m-%d");
  const bool isSeen = today == settings.lastLaunchDate || today == StoredSetting("lastLaunchDate");
  if (isSeen) return;  // maybe in another instance
  settings.lastLaunchDate = today;
  mEditor.plugin.WriteSettingsFile();
  mAwaitsNews = true;
  mEditor.announcerOverlay->FetchNews();
}

void EditorIdle::ShowDailyNews() {
  if (!mAwaitsNews || NewsClient::Get().IsFetchingNews()) return;
  mAwaitsNews = false;
  const bool isBusy = mEditor.IsAnyOverlayOpen() || mEditor.graphics.PopupOwner();
  if (isBusy || !NewsClient::Get().TakeTurn(mEditor.plugin.settings.lastLaunchDate)) return;
  mEditor.ToggleNewsPanel();
}

// Playheads run on in the displays of samples; a sound that is dragged in shows where it can go.
void EditorIdle::ShowSamples() {
  if (mEditor.IsAnyOverlayOpen()) return;
  for (int o = 0; o < kOscillators; ++o) {
    const int wave = int(mEditor.plugin.ParamValue(ParamIndex::Block(o, kSlotWaveform)));
    const bool plays = mEditor.plugin.engines[o].SoundingSamplePlace().has_value();
    const bool played = std::exchange(mSamplesPlay[size_t(o)], plays);  // its line goes, too
    if ((wave == kWaveSample && (plays || played)) || mEditor.graphics.dragOverActive) {
      RedrawShown(mEditor.oscillatorDisplays[o]);
    }
  }
}

void EditorIdle::ShowNotes() {
  mEditor.keyboardControl->UpdateLitKeys();
  if (mEditor.plugin.panels.bigKeysMode) mEditor.pianoRollOverlay->UpdateLitKeys();
  if (mEditor.IsAnyOverlayOpen()) return;
  for (int o = 0; o < kOscillators; ++o) {
    const ZarvineDSP& engine = mEditor.plugin.engines[o];
    for (int l = 0; l < kLfos; ++l) {
      const LfoDisplay& lfo = engine.lfoDisplay[l];
      const double lit = lfo.valid && lfo.output > 0;
      IControl* led = mEditor.graphics.GetControlWithTag(LfoTag(kTagLfoSyncLed, o, l));
      if (led->GetValue() != lit) led->SetValueFromDelegate(lit);
    }
    int& shown = mSoundingClasses[o];
    const int sounding = engine.SoundingPitchClasses();
    if (sounding == shown) continue;
    shown = sounding;
    if (mEditor.plugin.panels.noteHighlight[o]) {
      RedrawShown(mEditor.graphics.GetControlWithTag(kTagNoteMask + o));
    }
  }
}

// The rings of knobs, the displays of LFOs and whatever else follows a source.
void EditorIdle::ShowModulation() {
  Editor& editor = mEditor;
  const bool linking = editor.linkMode.IsLinking();
  if (linking != mWasLinking) editor.RedrawAll();
  mWasLinking = linking;
  if (linking) editor.macroLinkOverlay->SetDirty(false);
  if (editor.IsBlockingOverlayVisible()) return;
  mMotion.Update(editor.plugin);
  // Blocks behind a matrix stand still.
  const bool matrix =
      !editor.routingMatrixOverlay->IsHidden() || !editor.linkMatrixOverlay->IsHidden();
  for (int o = 0; !matrix && o < kOscillators; ++o) {
    for (int l = 0; l < kLfos; ++l) {
      if (!mMotion.lfoDrawings[o][l]) continue;
      if (editor.envelopePreviews.lfos[o][l].kind != EnvelopePreview::kNone) continue;
      RedrawShown(editor.envelopePreviews.lfoDisplays[o][l]);
    }
  }
  if (!mMotion.Any()) return;
  for (ModulatableKnob* knob : mKnobs.Among(editor.modulatableKnobs, editor.graphics)) {
    if (knob->linkMask == 0) continue;
    const int param = knob->GetParamIdx(), section = GetParamSectionId(param);
    if (matrix && section >= 0) continue;
    const int oscillator = section < 0 ? -1 : section / kBlockSections;
    if (mMotion.Moves(knob->linkMask, oscillator)) knob->SetDirty(false);
  }
  for (MotionListener* listener : editor.motionListeners) listener->OnSourcesMoved(mMotion);
}

void EditorIdle::ScrollWithDrag() {
  LinkModeState& mode = mEditor.linkMode;
  if (!mode.scrollPointer.IsSet()) return;
  if (!mode.IsDragging()) {
    mode.scrollPointer = {};
    return mEditor.scrollControl->ResetAutoScroll();
  }
  const LinkModeState::Point pointer = mode.scrollPointer;
  const float x = mEditor.scrollControl->Scroll().X(), y = mEditor.scrollControl->Scroll().Y();
  mEditor.UpdateLinkDragPointer(pointer.x, pointer.y);
  const PanelScroll& scroll = mEditor.scrollControl->Scroll();
  if (scroll.X() != x || scroll.Y() != y) mEditor.UpdateLinkDragHover(pointer.x, pointer.y);
}

void EditorIdle::ShowStateMessages() {
  constexpr const char* kNewer = "Newer Zarvine Preset";
  Zarvine& plugin = mEditor.plugin;
  const int message = plugin.requests.newerPresetNotice.exchange(kNoPresetNotice);
  if (message == kNewerPreset) {
    mEditor.graphics.ShowMessageBox(
        "This preset is for a newer version of Zarvine. Some features will not work.", kNewer);
  } else if (message == kIncompatiblePreset) {
    mEditor.graphics.ShowMessageBox(
        "This preset is for a newer incompatible version of Zarvine and could not be loaded.",
        kNewer);
  } else if (plugin.requests.legacyDetuneNotice.exchange(false)) {
    mEditor.graphics.ShowMessageBox(
        "This preset uses bugged detune normalization behavior. Modulators have been reduced to "
        "preserve the original sound.",
        "Legacy Detune Behavior");
  }
  const std::string notice = plugin.requests.TakeNotice();
  if (!notice.empty()) mEditor.graphics.ShowMessageBox(notice, "Sounds");
}

}  // namespace zarvine
