#pragma once

#include <memory>
#include <string>

#include "media/RenderCommands.h"
#include "sequencer/gestures/SeqMenus.h"
#include "sequencer/gestures/SeqPinch.h"
#include "sequencer/gestures/SeqPointer.h"
#include "sequencer/view/ImportDialog.h"
#include "sequencer/view/SeqPainter.h"
#include "songedit/ArrangementEditor.h"
#include "ui/shell/Listeners.h"
#include "ui/shell/SequencerView.h"

namespace zarvine {

// The arrangement: tracks, items, notes, automation, clips and regions.
//
// It only holds together what does the work: `edit` belongs to the open editor, has the arrangement
// and all edits of it and knows no window; view/ finds places and paints, gestures/ has a class for
// each kind of drag.
class MidiSeqOverlay : public SequencerView, public SeqWindow, public IdleListener {
 public:
  MidiSeqOverlay(const IRECT& r, ArrangementEditor& arrangement);
  void OnAttached() override;

  // ---- For the rest of the editor
  IRECT Area(const OverlayAreas& areas) const override { return areas.panels; }
  void CloseOthers() override;
  bool AllowsLinks() const override { return true; }
  void OnSoundLoaded() override { edit.TakeLoadedSong(); }
  void OnIdleTick() override;
  bool TakeKey(const IKeyPress& key) override;
  void ImportMidiFile(const std::string& path) override;
  std::optional<int> HintIdAt(float x, float y) const override;

  // ---- For edits
  void ArrangementChanged() override;
  void SoundingChanged() override { mLightsAreOld = true; }
  void FinishGesture() override { pointer.Cancel(); }
  void EndGesture() override;
  bool IsMenuOpen() const override { return GetUI() && GetUI()->PopupOwner(); }
  void ShowMessage(const std::string& text, const std::string& caption) override;

  // ---- MIDI files: MidiDialogs.cpp
  void ChooseMidiFile();
  void ApplyMidiImport();  // as the dialog says
  void ExportMidiFile();

  // ---- Renders: RenderDialogs.cpp
  void ChooseRender(RenderKind kind);  // and where it goes
  void CancelRender();

  // ---- For gestures
  void HearNote(int pitch, int velocity);  // on the oscillators that play the open item
  void FollowActiveItem();                 // after another one was chosen: its tracks take keys
  SeqRange VisibleBeats() const;

  // ---- As a control
  void OnMouseDown(float x, float y, const IMouseMod& mod) override { pointer.Press(x, y, mod); }
  void OnMouseDrag(float x, float y, float, float, const IMouseMod& mod) override {
    pointer.Drag(x, y, mod);
  }
  void OnMouseUp(float x, float y, const IMouseMod& mod) override { pointer.Release(x, y, mod); }
  void OnTouchCancelled(float, float, const IMouseMod&) override { pointer.Cancel(); }
  void OnMouseWheel(float x, float y, const IMouseMod& mod, float notches) override {
    pointer.Wheel(x, y, mod, notches);
  }
  void OnMouseOver(float x, float y, const IMouseMod&) override { pointer.Hover(x, y); }
  bool GetWantsGestures() const override { return !IsHidden(); }
  bool OnGesture(const IGestureInfo& info) override { return pinch.Take(info); }
  void OnPopupMenuSelection(IPopupMenu*) override {}  // the menus do it themselves
  void OnTextEntryCompletion(const std::string& text) override { menus.TakeText(text); }
  void Hide(bool hide) override;
  void OnResize() override;
  void Draw(IGraphics& g) override;

  ArrangementEditor& edit;
  SeqFeedback feedback;              // after changes call ArrangementChanged
  std::unique_ptr<Gesture> gesture;  // from a press to its release
  ImportDialog importDialog;         // while open it takes all that the pointer does
  SeqPointer pointer{*this};
  SeqPinch pinch{*this};
  SeqMenus menus{*this};
  RenderCommands renders{edit.plugin};
  SeqLayout& Layout() const;  // where everything is now

 private:
  void StartRender(RenderKind kind, const std::string& path);
  void FollowRender();  // at every tick
  void AddRender(const RenderCommands::Finished& render);
  void DrawAnew();
  std::vector<float> ShownValues() const;
  void FollowInstrument();

  mutable SeqLayout mLayout{edit};
  mutable bool mLayoutIsOld = true;
  std::unique_ptr<Gesture> mEndedGesture;
  bool mFileDialogOpen = false;

  // ---- Drawing
  std::unique_ptr<Drawing> mKept;  // the arrangement as it was drawn last; null: draw it anew
  ClipWaveforms mWaveforms{edit.plugin};
  bool mLightsAreOld = false;  // of what sounds
  int64_t mLightsTime = 0;
  std::vector<float> mShownValues;  // of the instrument
  std::vector<float> mFaders;       // of the tracks; automation moves them all the time
  float mShownBeat = 0;
  MeterLevels mLevels{};
};

}  // namespace zarvine
