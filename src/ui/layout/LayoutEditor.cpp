// The main window: what it consists of, and where everything stands.
#include <algorithm>

#include "engine/ModSources.h"
#include "framework/graphics/StockControls.h"
#include "persistence/PanelState.h"
#include "plugin/Settings.h"
#include "plugin/Zarvine.h"
#include "ui/kit/AboutOverlayControl.h"
#include "ui/kit/AnnouncerOverlay.h"
#include "ui/kit/CustomCornerResizer.h"
#include "ui/kit/DebugOverlay.h"
#include "ui/kit/EditorStyles.h"
#include "ui/kit/IPopupMenuControl.h"
#include "ui/kit/PictureDropTarget.h"
#include "ui/kit/ScaleMenuButton.h"
#include "ui/kit/SourceColours.h"
#include "ui/layout/BlockBuilder.h"
#include "ui/main/CornerButtons.h"
#include "ui/main/KeySplitOverlay.h"
#include "ui/main/MobilePianoRollOverlay.h"
#include "ui/main/PanicFlashOverlay.h"
#include "ui/main/PluginScrollBackground.h"
#include "ui/main/PluginScrollControl.h"
#include "ui/main/SettingsOverlay.h"
#include "ui/main/SharedImportOscChooserControl.h"
#include "ui/main/WheelSettingsOverlay.h"
#include "ui/modulation/LinkMatrixButton.h"
#include "ui/modulation/LinkMatrixOverlay.h"
#include "ui/modulation/MacroLabelControl.h"
#include "ui/modulation/MacroLinkButton.h"
#include "ui/modulation/MacroLinkOverlay.h"
#include "ui/modulation/MacroOverlay.h"
#include "ui/modulation/ModIntensityOverlay.h"
#include "ui/modulation/ModMultiplierKnob.h"
#include "ui/modulation/ModulationOverlayControl.h"
#include "ui/modulation/PerformanceOverlay.h"
#include "ui/modulation/PerformanceSourceControl.h"
#include "ui/oscillator/CustomWaveEditor.h"
#include "ui/oscillator/ForwardingPanelControl.h"
#include "ui/oscillator/ModulatableKnob.h"
#include "ui/overlays/ImageSampleOverlay.h"
#include "ui/overlays/SampleEditorOverlay.h"
#include "ui/overlays/SampleSlicerOverlay.h"
#include "ui/overlays/SpectralDisplayOverlay.h"
#include "ui/overlays/VideoSampleOverlay.h"
#include "ui/routing/FXOverlay.h"
#include "ui/routing/OscRoutingOverlay.h"
#include "ui/routing/RoutingMatrixOverlay.h"
#include "ui/shell/ControlTags.h"
#include "ui/shell/Editor.h"
#include "ui/shell/HintOverlay.h"
#include "ui/shell/PerformanceSources.h"
#include "ui/shell/Popups.h"
#include "ui/shell/SequencerView.h"
#include "ui/shell/WindowSize.h"

namespace zarvine {

namespace {

// Controls of panels that appear over the window; the panels place and show them.
template <typename Control>
Control* Hidden(Control* control) {
  control->Hide(true);
  return control;
}

}  // namespace

void Editor::Layout() {
  ConfigurePopupMenus();
  if (!mainPanel) Build();
  Place();
  graphics.SetAllControlsDirty();
}

// From the back to the front.
void Editor::Build() {
  mainPanel = graphics.AttachControl(new IPanelControl({}, kWindowColour));
  scrollBackground = graphics.AttachControl(new PluginScrollBackground({}));
  for (int o = 0; o < kOscillators; ++o) {
    BlockBuilder block(*this, o);
    BuildOscSection(block);
    BuildVcfSection(block);
    BuildLfoSection(block);
    BuildMidiSection(block);
    BuildArpSection(block);
    block.Attach();
  }
  scrollControl = graphics.AttachControl(new PluginScrollControl({}), kTagScrollPanel);
  oscRoutingOverlay = graphics.AttachControl(new OscRoutingOverlay({}), kTagOscRouting);
  BuildTopBar();
  BuildBottomPanel();
  BuildCompactTopBar();

  graphics.AttachControl(
      new ScaleMenuButton(
          {}, kWindowScales,
          {.showMenu = [](IControl& button, IPopupMenu& menu,
                          const IRECT& r) { ShowPopupMenuForControl(button, menu, r); },
           .choose = [this](float scale) { ScaleWindow(scale); },
           .isCovered = [this] { return IsModalOverlayOpen(*mainPanel); }}),
      kTagScaleMenu);
  graphics.AttachControl(new VideoSynthButton(IRECT()), kTagVideoSynth);
  graphics.AttachControl(new MidiSeqButton(IRECT()), kTagMidiSeq);
  graphics.AttachControl(new UnfocusButton(IRECT{}), kTagUnfocus);
  importOscChooser = graphics.AttachControl(new SharedImportOscChooserControl({0, 0, 1, 1}));
  BuildFxOverlay();
  customWaveEditor = AttachOverlay(Hidden(new CustomWaveEditor({})));
  AttachOverlay(Hidden(new SampleEditorOverlay({})));
  AttachOverlay(Hidden(new SampleSlicerOverlay({})));
  AttachOverlay(Hidden(new ImageSampleOverlay({})), kTagImageSample);
  routingMatrixOverlay = AttachOverlay(Hidden(new RoutingMatrixOverlay({})), kTagRoutingMatrix);
  midiSeqOverlay = AttachOverlay(Hidden(MakeSequencerView({}, *arrangement)), kTagSequencer);
  BuildMacroPanel();
  BuildPerformancePanel();
  IControl* shade = graphics.AttachControl(Hidden(new IPanelControl({}, {205, 5, 7, 14})));
  linkMatrixOverlay = AttachOverlay(Hidden(new LinkMatrixOverlay({}, *shade)), kTagLinkMatrix);
  macroLinkOverlay = graphics.AttachControl(new MacroLinkOverlay({}));
  modulationOverlay = graphics.AttachControl(new ModulationOverlayControl({}));
  modIntensityOverlay = graphics.AttachControl(new ModIntensityOverlay({}));
  AttachOverlay(Hidden(new VideoSampleOverlay(plugin.capture)), kTagVideo);
  AttachOverlay(Hidden(new SpectralDisplayOverlay(plugin.spectrum, plugin.settings.spectrometer)),
                kTagSpectrum);
  settingsOverlay = AttachOverlay(Hidden(new SettingsOverlay({})));
  BuildWheelSettings();
  const Settings& settings = plugin.settings;
  const std::string title =
      std::string(plugin.IsStandalone() ? "Quendry Zarvine App v " : "Quendry Zarvine v ") +
      kVersion;
  aboutOverlay = AttachOverlay(Hidden(new AboutOverlayControl(
      {}, title, settings.productPageUrl, [this] { ShowOverlay(aboutOverlay, false); })));
  auto* readout = new DebugOverlay({10, 10, 300, 40});
  graphics.AttachControl(
      new CustomCornerResizer(
          {}, *readout, [this](float width, float height) { ResizeWindow(width, height); },
          [this] { RestoreWindow(); }, [this] { CancelLinkMode(); }),
      kTagCornerResizer);
  graphics.AttachControl(readout);
  announcerOverlay = AttachOverlay(
      Hidden(new AnnouncerOverlay({}, {settings.newsServerHost, settings.newsServerPort},
                                  [this] { ShowOverlay(announcerOverlay, false); })));
  if (plugin.IsStandalone()) {
    pianoRollOverlay =
        graphics.AttachControl(Hidden(new MobilePianoRollOverlay({}, plugin)), kTagPianoRoll);
  }
  hintOverlay = HintOverlay::AttachTo(graphics, plugin);
  panicFlashOverlay = graphics.AttachControl(Hidden(new PanicFlashOverlay({})));
  graphics.SetDropTarget(std::make_unique<PictureDropTarget>(graphics));
  graphics.SetFileDropFunc([this](const std::vector<std::string>& paths, float x, float y) {
    ImportDroppedFile(paths, x, y);
  });
  graphics.SetKeyHandlerFunc(
      [this](const IKeyPress& key, bool up) { return computerKeyboard.TakeKey(key, up); });
}

void Editor::BuildMacroPanel() {
  macroOverlay = graphics.AttachControl(Hidden(new MacroOverlay({})), kTagMacroPanel);
  for (int macro = 0; macro < kMacros; ++macro) {
    const int param = kParamMacro + macro;
    IVStyle style = KnobStyle(ModSourceColour(kSourceMacro + macro));
    style.showLabel = false;
    graphics.AttachControl(Hidden(new ModulatableKnob({}, param, "", style)),
                           kTagMacroPanelKnob + macro);
    graphics.AttachControl(Hidden(new MacroLabelControl({}, macro)), kTagMacroPanelLabel + macro);
    graphics.AttachControl(Hidden(new MacroLinkButton({}, macro)), kTagMacroPanelLink + macro);
    graphics.AttachControl(Hidden(new ModMultiplierKnob({}, param)),
                           kTagMacroPanelCompanion + macro);
  }
}

void Editor::BuildPerformancePanel() {
  performanceOverlay =
      graphics.AttachControl(Hidden(new PerformanceOverlay({})), kTagPerformancePanel);
  int tag = kTagPerformanceSource;
  for (const PerformanceSource& source : kPerformanceSources) {
    graphics.AttachControl(Hidden(new PerformanceSourceControl({}, source.id, source.label)),
                           tag++);
  }
  graphics.AttachControl(Hidden(new LinkMatrixButton({})), kTagPerformanceLinkMatrix);
}

void Editor::BuildWheelSettings() {
  wheelSettingsOverlay = AttachOverlay(Hidden(new WheelSettingsOverlay({})), kTagWheelSettings);
  const auto knob = [this](int param, const IColor& colour, int tag) {
    IVStyle style = KnobStyle(colour);
    style.showLabel = false;
    graphics.AttachControl(Hidden(new ModulatableKnob({}, param, "", style)), tag);
  };
  knob(kParamPitchBendRange, kAccentColour, kTagBendRangeSetting);
  knob(kParamModWheelRatio, kOrangeColour, kTagWheelRatioSetting);
}

// ---- Places ----

PanelMetrics Editor::Metrics() const {
  const auto shown = [](const IControl* panel) { return panel && !panel->IsHidden(); };
  return {.width = float(graphics.Width()),
          .height = float(graphics.Height()),
          .scale = graphics.DrawScale(),
          .topForm = plugin.settings.hideTopPanel,
          .hidesKeyboard = plugin.settings.hideBottomPanel,
          .hasFocus = plugin.HasFocusedOscillator(),
          .macroEdge = shown(macroOverlay) ? macroOverlay->mRECT.B : 0,
          .sourceHeight = shown(performanceOverlay) ? performanceOverlay->mRECT.Height() : 0};
}

OverlayAreas Editor::Areas() const {
  const IRECT window = graphics.Bounds();
  const PanelMetrics metrics = Metrics();
  const float top = metrics.GetTopInset(),
              keyboardHeight = plugin.settings.hideBottomPanel ? 0 : 130;
  const auto downTo = [&](float bottom) {
    return IRECT{0, top, window.R, std::max(bottom, top + 1)};
  };
  return {.window = window,
          .panels = downTo(window.B - metrics.GetBottomInset()),
          .aboveKeyboard = downTo(window.B - keyboardHeight),
          .belowTop = downTo(window.B)};
}

void Editor::PlaceControl(IControl* control, const IRECT& r) {
  if (control->IsHidden()) control->Hide(false);  // which draws it anew
  if (control->mRECT == r && control->mTargetRECT == r) return;
  control->SetTargetAndDrawRECTs(r);
}

void Editor::PlaceControl(int tag, const IRECT& r) {
  if (IControl* control = graphics.GetControlWithTag(tag)) PlaceControl(control, r);
}

void Editor::HideControl(int tag) {
  IControl* control = graphics.GetControlWithTag(tag);
  if (control && !control->IsHidden()) control->Hide(true);
}

void Editor::Place() {
  const IRECT bounds = graphics.Bounds();
  PlaceTopBar();
  LayoutCompactTopBar();
  LayoutBottomPanel();

  // These cover the window and keep their visibility. The last two take their place from the
  // blocks.
  IControl* const layers[] = {mainPanel,           macroLinkOverlay,  modulationOverlay,
                              modIntensityOverlay, oscRoutingOverlay, panicFlashOverlay,
                              macroOverlay,        performanceOverlay};
  for (IControl* layer : layers) layer->SetTargetAndDrawRECTs(bounds);
  const OverlayAreas areas = Areas();
  scrollBackground->SetTargetAndDrawRECTs(areas.panels);
  scrollControl->SetTargetAndDrawRECTs(areas.panels);
  for (Overlay* overlay : overlays) overlay->SetTargetAndDrawRECTs(overlay->Area(areas));
  if (pianoRollOverlay) {
    pianoRollOverlay->SetTargetAndDrawRECTs(areas.belowTop);
    pianoRollOverlay->Hide(!plugin.panels.bigKeysMode);
  }
  PlaceCorner();
  for (int o = 0; o < kOscillators; ++o) UpdateOscillatorSectionVisibility(o);
}

// The buttons and the handle at the bottom right, which give way to overlays.
void Editor::PlaceCorner() {
  const float width = float(graphics.Width()), height = float(graphics.Height());
  const bool covered = IsAnyOverlayOpen(), big = plugin.panels.bigKeysMode;
  const PanelMetrics metrics = Metrics();
  const struct {
    int tag;
    IRECT r;
    bool shown;
  } rows[] = {{kTagCornerResizer, {width - 50, height - 50, width, height}, true},
              {kTagScaleMenu, metrics.CornerButton(PanelMetrics::kScaleMenu), !big},
              {kTagVideoSynth, metrics.CornerButton(PanelMetrics::kVideoSynth), !big},
              {kTagMidiSeq, metrics.CornerButton(PanelMetrics::kMidiSeq), !big},
              {kTagUnfocus, metrics.CornerButton(PanelMetrics::kUnfocus),
               !big && plugin.HasFocusedOscillator()}};
  for (const auto& row : rows) {
    if (row.shown && !covered) {
      PlaceControl(row.tag, row.r);
    } else {
      HideControl(row.tag);
    }
  }
}

// Before every menu: its options don't outlive the one it was opened with.
void Editor::ConfigurePopupMenus() {
  const PanelMetrics metrics = Metrics();
  const float top = metrics.GetTopPanelHeight() + 2;
  const float bottom = std::max(metrics.height - metrics.GetBottomInset(), top + 50);
  zarvine::ConfigurePopupMenus(graphics, {8, top, metrics.width - 8, bottom});
}

}  // namespace zarvine
