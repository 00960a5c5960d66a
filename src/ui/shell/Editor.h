#pragma once

#include <array>
#include <memory>
#include <string>
#include <vector>

#include "plugin/ParamFollower.h"
#include "ui/kit/LinkModeState.h"
#include "ui/kit/Overlay.h"
#include "ui/shell/ComputerKeyboard.h"
#include "ui/shell/EnvelopePreviews.h"
#include "ui/shell/Listeners.h"
#include "ui/shell/PanelChildren.h"
#include "ui/shell/PanelMetrics.h"

namespace zarvine {

class AboutOverlayControl;
class AnnouncerOverlay;
class ArrangementEditor;
class ArpGridControl;
class BlendModeButton;
class CustomWaveEditor;
class DockedPanel;
class EditorIdle;
class FXOverlay;
class ForwardingKeyboardControl;
class HintOverlay;
class KeySplitOverlay;
class LFOTabSelector;
class LinkMatrixOverlay;
class MacroLinkOverlay;
class MacroOverlay;
class MobilePianoRollOverlay;
class ModIntensityOverlay;
class ModMultiplierKnob;
class ModulatableKnob;
class ModulationOverlayControl;
class ModulatorGainFader;
class OscRoutingOverlay;
class PanicFlashOverlay;
class PerformanceOverlay;
class PluginScrollControl;
class PresetDisplayControl;
class RoutingMatrixOverlay;
class SequencerView;
class SettingsOverlay;
class SharedImportOscChooserControl;
class WheelSettingsOverlay;
class Zarvine;
struct DroppedFile;
struct EditorSize;
struct ImageSampleSettings;

// All that belongs to an open window. Zarvine holds one while its editor is open, so that closing
// forgets everything at once; what outlives the window is in PanelState and Settings. UI thread.
//
// The graphics context owns the controls. They are made together by the first layout, from the back
// to the front, so none of the pointers below is null but where it says so. A control finds the way
// here with EditorOf (*this), and to the instrument with PluginOf (*this).
class Editor : public ParamFollower {
 public:
  Editor(Zarvine& instrument, IGraphics& context);
  ~Editor() override;

  Zarvine& plugin;
  IGraphics& graphics;
  const std::unique_ptr<ArrangementEditor> arrangement;  // its working copy; never null

  // ---- Layout: LayoutEditor.cpp and the files of the sections it names
  void Layout();  // after every change of the window's size or of a panel
  void PlaceCorner();
  PanelMetrics Metrics() const;
  OverlayAreas Areas() const;
  void ConfigurePopupMenus();  // before each

  // ---- The user wants another size: WindowSize.cpp. It is kept, and ends the full screen.
  void ResizeWindow(float width, float height);  // to whole pixels near to it
  void ScaleWindow(float scale);                 // as large as before, unless the screen is smaller
  void RestoreWindow();                          // to its usual size, likewise
  void ToggleFullScreen();
  void KeepSize();  // in the settings

  // ---- Which controls of a block are there: SectionPages.cpp
  bool IsOnShownPage(const PanelChild& child) const;
  void UpdateOscillatorSectionVisibility(int oscillator, bool redraw = false);
  enum class SectionPage { kVocoder, kFx };
  void ShowSectionPage(int oscillator, SectionPage page, bool show);  // switches its effect on too

  // ---- Overlays: Overlays.cpp
  bool IsAnyOverlayOpen() const;          // something covers the blocks
  bool IsBlockingOverlayVisible() const;  // while one is, links can't be edited
  void ShowOverlay(Overlay* overlay, bool show);
  template <class Kind>
  Kind* Find() const {  // the overlay of this class; null: this deliverable has none
    for (Overlay* overlay : overlays) {
      if (auto* found = dynamic_cast<Kind*>(overlay)) return found;
    }
    return nullptr;
  }
  void ShowPanel(DockedPanel* panel, bool show);
  void ClosePerformancePanel();                  // and what was linked from there
  void ShowWaveEditor(int oscillator, int lfo);  // -1: the wave of the oscillator itself
  void ShowMidiSequencer();
  void HideMidiSequencer();
  void HideMidiSequencerAndScrollTo(int oscillator);
  void ShowRoutingMatrix(int oscillator = -1);
  void ToggleSettingsOverlay();
  void ToggleNewsPanel();
  void ToggleFxBoard();
  void SetBigKeysMode(bool on);

  // ---- Switches of the top bar: PanelSwitches.cpp
  void CycleTopPanel(int steps);  // full, two small rows, one
  void ToggleBottomPanel();
  void ToggleMacroPanel();
  void ToggleSpectrometer();
  void PressFxButton(bool bypass);  // or the pedals' board; while they are bypassed, ends that
  void Panic();

  // ---- Dropped files: FileDrops.cpp
  void ImportDroppedFile(const std::vector<std::string>& paths, float x, float y);
  // Opens what makes a sample of the file: the slicer, or image to sample.
  void ImportIntoOscillator(int oscillator, const DroppedFile& file);
  void OpenSampleSlicer(int oscillator, const std::string& path);
  void OpenImageToSample(int oscillator, const std::string& path,
                         const ImageSampleSettings* settings = nullptr);

  // ---- Sources on their way to a parameter: ui/modulation/LinkMode.cpp
  void UpdateLinkDragPointer(float x, float y);  // scrolls the panel near its edges
  void UpdateLinkDragHover(float x, float y, const IControl* except = nullptr);
  IControl* LinkTargetAt(float x, float y) const;  // that would take the link; null none
  // Makes the link of the source under way, or removes it. False: there is nothing that takes it.
  bool DropLinkAt(float x, float y);
  bool ToggleLinkAt(int param, float x, float y);
  // What a click there means while a source is picked: another source, or a note of a keyboard.
  // Otherwise it links, or ends it.
  bool PassesLinkClick(float x, float y) const;
  void ShowOscillatorLinkMenu(int param, float x, float y);  // which of the eight moves it
  void CancelLinkMode();
  void ClearLinkTargetHover();
  void UpdateLinks();  // what controls keep of them, after a change
  // What opens beside a control and closes when the view moves or something else is pressed.
  void CloseGainFaderPopups(const IControl* except = nullptr);  // or the switch of one
  void CloseTransients();  // all of these, and the companions' lists

  // ---- Changed parameters: ParamFollowers.cpp
  void OnParamChanged(int param, bool byUser) override;
  void OnGesture(int param, bool begins) override;

  // ---- Life: EditorLife.cpp, EditorKeys.cpp
  bool TakeKey(const IKeyPress& key);  // before any control; true: handled
  void RefreshAfterStateLoad();
  void ServeRequests(uint32_t requests);  // see EditorRequest
  void RedrawAll() { graphics.SetAllControlsDirty(); }

  // ---- The frame of the window
  IControl* mainPanel = nullptr;
  IControl* scrollBackground = nullptr;
  PluginScrollControl* scrollControl = nullptr;
  ForwardingKeyboardControl* keyboardControl = nullptr;
  KeySplitOverlay* keySplitOverlay = nullptr;
  MobilePianoRollOverlay* pianoRollOverlay = nullptr;  // null in plug-ins
  HintOverlay* hintOverlay = nullptr;
  PanicFlashOverlay* panicFlashOverlay = nullptr;
  PresetDisplayControl* presetDisplay = nullptr;
  SharedImportOscChooserControl* importOscChooser = nullptr;

  // ---- Overlays and panels
  std::vector<Overlay*> overlays;  // all, from the back to the front
  AboutOverlayControl* aboutOverlay = nullptr;
  AnnouncerOverlay* announcerOverlay = nullptr;
  SettingsOverlay* settingsOverlay = nullptr;
  WheelSettingsOverlay* wheelSettingsOverlay = nullptr;
  CustomWaveEditor* customWaveEditor = nullptr;
  FXOverlay* fxOverlay = nullptr;
  LinkMatrixOverlay* linkMatrixOverlay = nullptr;
  RoutingMatrixOverlay* routingMatrixOverlay = nullptr;
  SequencerView* midiSeqOverlay = nullptr;
  MacroOverlay* macroOverlay = nullptr;
  PerformanceOverlay* performanceOverlay = nullptr;

  // ---- Layers over the blocks
  OscRoutingOverlay* oscRoutingOverlay = nullptr;
  MacroLinkOverlay* macroLinkOverlay = nullptr;
  ModulationOverlayControl* modulationOverlay = nullptr;
  ModIntensityOverlay* modIntensityOverlay = nullptr;

  // ---- The oscillators' blocks
  std::vector<PanelChild> panelChildren;  // in the order of drawing
  std::array<IControl*, kOscillators> oscillatorDisplays{}, waveformMenus{};
  std::array<ArpGridControl*, kOscillators> arpGrids{};

  // ---- Controls by class; each enters itself when it is attached
  std::vector<ModulatableKnob*> modulatableKnobs;
  std::vector<ModMultiplierKnob*> multiplierKnobs;
  std::vector<ModulatorGainFader*> gainFaders;
  std::vector<BlendModeButton*> blendModeButtons;
  std::vector<IControl*> markerControls;  // of phases and loops

  std::vector<IdleListener*> idleListeners;
  std::vector<MotionListener*> motionListeners;

  LinkModeState linkMode;
  IPopupMenu oscLinkMenu;
  EnvelopePreviews envelopePreviews;
  ComputerKeyboard computerKeyboard{*this};
  const std::unique_ptr<EditorIdle> idle;  // never null
  bool altLatched = false;  // the compact ALT button: turned knobs turn on all oscillators

 private:
  void Build();
  template <class Kind>
  Kind* AttachOverlay(Kind* overlay, int tag = -1) {
    overlays.push_back(overlay);
    return graphics.AttachControl(overlay, tag);
  }
  void BuildMacroPanel();
  void BuildPerformancePanel();
  void BuildWheelSettings();
  void Place();
  void LeaveFullScreen();  // WindowSize.cpp
  void ApplyWindowSize(const EditorSize& size);
  void FitWindow(float scale);  // of the wanted size, as far as the screen has room
  // Both show it as well; without a control nothing happens.
  static void PlaceControl(IControl* control, const IRECT& r);
  void PlaceControl(int tag, const IRECT& r);
  void HideControl(int tag);
  void BuildTopBar();  // TopBar.cpp
  void PlaceTopBar();
  void BuildCompactTopBar();  // CompactTopBar.cpp
  void LayoutCompactTopBar();
  void BuildBottomPanel();  // BottomPanel.cpp
  void LayoutBottomPanel();
  void PlaceSources(float left, float top, float limit);
  bool ImportSharedFile(const DroppedFile& file);  // that belongs to no oscillator
  void BuildFxOverlay();                           // FxBoard.cpp

  struct PlacedControl {
    IControl* control;
    IRECT place;
  };
  std::vector<PlacedControl> topBar;  // in its full height
};

// For attached controls of an open editor; not for destructors.
Editor& EditorOf(const IControl& control);
Zarvine& PluginOf(const IControl& control);

}  // namespace zarvine
