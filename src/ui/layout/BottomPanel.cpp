// The panel at the bottom of the window: sources, master controls, wheels and keyboard.
#include <algorithm>
#include <cstdio>

#include "framework/graphics/StockControls.h"
#include "persistence/PanelState.h"
#include "plugin/Settings.h"
#include "plugin/Zarvine.h"
#include "ui/kit/EditorStyles.h"
#include "ui/main/BottomKeyboardOctaveButton.h"
#include "ui/main/ExportButton.h"
#include "ui/main/ForwardingKeyboardControl.h"
#include "ui/main/HoldControl.h"
#include "ui/main/KeySplitOverlay.h"
#include "ui/main/PolyphonyControl.h"
#include "ui/main/SwingControl.h"
#include "ui/main/TuneControl.h"
#include "ui/main/WheelControl.h"
#include "ui/modulation/LinkMatrixButton.h"
#include "ui/modulation/PerformanceLinkButton.h"
#include "ui/modulation/PerformanceSourceControl.h"
#include "ui/oscillator/ForwardingPanelControl.h"
#include "ui/oscillator/ModulatableKnob.h"
#include "ui/shell/ControlTags.h"
#include "ui/shell/Editor.h"
#include "ui/shell/PerformanceSources.h"

namespace zarvine {

namespace {

constexpr float kEdge = 5;            // around everything on the panel
constexpr float kWheelColumn = 75;    // from the left edge of the window
constexpr float kSourceRow = 25;      // above the keyboard
constexpr float kNarrowWindow = 680;  // there the row above the keyboard is a double one
constexpr int kModulationController = 1;

constexpr int kHiddenWithKeyboard[] = {
    kTagKeyboard,          kTagOctaveDown, kTagOctaveUp,  kTagFewerOctaves,
    kTagMoreOctaves,       kTagPitchWheel, kTagModWheel,  kTagBendRangeCaption,
    kTagWheelRatioCaption, kTagBendRange,  kTagWheelRatio};

// From right to left.
constexpr int kMasterRow[] = {kTagExport, kTagPolyphony, kTagTune, kTagHold, kTagSwing};

IControl* WheelCaption(const Zarvine& plugin, int param, const char* format, const IColor& colour) {
  const IText style = Bold(13, colour);
  auto* caption = new ILambdaControl({}, [=, &plugin](IGraphics& g, const IRECT& r) {
    char text[32];
    std::snprintf(text, sizeof text, format, plugin.ParamValue(param));
    g.DrawText(style, text, r);
  });
  caption->SetIgnoreMouse(true);
  return caption;
}

IControl* WheelKnob(int param, const IColor& colour) {
  IVStyle style = KnobStyle(colour);
  style.showLabel = false;
  return new ModulatableKnob({}, param, "", style);
}

}  // namespace

void Editor::BuildBottomPanel() {
  const auto attach = [&](IControl* control, int tag) { graphics.AttachControl(control, tag); };
  attach(new ForwardingPanelControl({}, kPanelColour), kTagBottomPanel);
  attach(new ForwardingPanelControl({}, kPanelColour), kTagSourceRow);
  for (const PerformanceSource& source : kPerformanceSources) {
    attach(new PerformanceSourceControl({}, source.id, source.label), source.stripTag);
  }
  attach(new PerformanceLinkButton({}), kTagPerformanceLink);
  attach(new LinkMatrixButton({}), kTagLinkMatrixButton);
  attach(new ExportButton({}, plugin), kTagExport);
  attach(new PolyphonyControl({}, kParamPolyphony), kTagPolyphony);
  attach(new TuneControl({}, kParamTune), kTagTune);
  attach(new HoldControl({}), kTagHold);
  attach(new SwingControl({}, kParamMasterSwing), kTagSwing);

  attach(new WheelControl(IRECT{}), kTagPitchWheel);
  attach(new WheelControl(IRECT{}, kModulationController), kTagModWheel);
  attach(WheelCaption(plugin, kParamPitchBendRange, "%.0f st", {200, 180, 220, 255}),
         kTagBendRangeCaption);
  attach(WheelCaption(plugin, kParamModWheelRatio, "x%.2f", {200, 255, 180, 100}),
         kTagWheelRatioCaption);
  attach(WheelKnob(kParamPitchBendRange, kAccentColour), kTagBendRange);
  attach(WheelKnob(kParamModWheelRatio, kOrangeColour), kTagWheelRatio);

  using Octaves = BottomKeyboardOctaveButton;
  attach(new Octaves({}, plugin, -1, Octaves::kShift), kTagOctaveDown);
  attach(new Octaves({}, plugin, 1, Octaves::kShift), kTagOctaveUp);
  attach(new Octaves({}, plugin, -1, Octaves::kCount), kTagFewerOctaves);
  attach(new Octaves({}, plugin, 1, Octaves::kCount), kTagMoreOctaves);
  keyboardControl = graphics.AttachControl(new ForwardingKeyboardControl({}, plugin), kTagKeyboard);
  keySplitOverlay = graphics.AttachControl(new KeySplitOverlay({}));
}

void Editor::LayoutBottomPanel() {
  const float left = 0, right = float(graphics.Width()), bottom = float(graphics.Height());
  const float height = Metrics().GetBottomPanelHeight();
  const bool narrow = right < kNarrowWindow, hidden = plugin.settings.hideBottomPanel;
  const IRECT panel{left, bottom - height, right, bottom};
  PlaceControl(kTagBottomPanel, panel);

  // Where the sources and the master controls stand: above the keyboard, or alone on the panel.
  IRECT row{left + kWheelColumn, panel.T + kEdge, right - kEdge, 0};
  row.B = row.T + (narrow ? 2 : 1) * kSourceRow;
  float masterMiddle = narrow ? row.T + 35.5f : row.T + 10.5f, sourceTop = row.T + 1;
  if (hidden) {
    row = {left + 3, panel.T + 3, right - 3, bottom - 3};
    masterMiddle = narrow ? bottom - 15.5f : panel.CentreY();
    sourceTop = narrow ? panel.T + 6 : panel.CentreY() - 9.5f;
  }
  PlaceControl(kTagSourceRow, hidden ? panel : row);

  const float gap = narrow ? 6 : 8;
  const float width =
      std::clamp((row.Width() - (narrow ? 44 : 140)) / 5, narrow ? 50.0f : 55.0f, 90.0f);
  float x = row.R - 10;
  for (const int tag : kMasterRow) {
    PlaceControl(tag, {x - width, masterMiddle - 12, x, masterMiddle + 12});
    x -= width + gap;
  }
  PlaceSources(row.L + 10, sourceTop, narrow ? row.R - 10 : x);

  keySplitOverlay->Hide(true);
  if (hidden) {
    for (const int tag : kHiddenWithKeyboard) HideControl(tag);
    return;
  }
  const float top = panel.T + kEdge;
  PlaceControl(kTagPitchWheel, {left + 7, top + 2, left + 38, bottom - 53});
  PlaceControl(kTagModWheel, {left + 42, top + 2, left + 73, bottom - 53});
  PlaceControl(kTagBendRangeCaption, {left + 5, bottom - 52, left + 40, bottom - 38});
  PlaceControl(kTagWheelRatioCaption, {left + 40, bottom - 52, left + 75, bottom - 38});
  PlaceControl(kTagBendRange, {left + 7.5f, bottom - 37.5f, left + 37.5f, bottom - 7.5f});
  PlaceControl(kTagWheelRatio, {left + 42.5f, bottom - 37.5f, left + 72.5f, bottom - 7.5f});

  const KeyboardStrip strip =
      ComputeKeyboardStripLayout({row.L, row.B, right - kEdge, bottom - kEdge});
  PlaceControl(kTagOctaveDown, strip.leftUpper);
  PlaceControl(kTagFewerOctaves, strip.leftLower);
  PlaceControl(kTagKeyboard, strip.keyboard);
  PlaceControl(kTagOctaveUp, strip.rightUpper);
  PlaceControl(kTagMoreOctaves, strip.rightLower);
  PlaceControl(keySplitOverlay, strip.keyboard);
  keySplitOverlay->Hide(plugin.panels.bigKeysMode);
}

// All sources when there is room, with the button of the link matrix; else as many as fit, with the
// button of the panel that has them all.
void Editor::PlaceSources(float left, float top, float limit) {
  constexpr float kGap = 8, kAllWidth = 955, kMatrixWidth = 86, kMoreWidth = 75;
  const float bottom = top + 19;
  const bool all = limit >= left + kAllWidth;
  if (!all) limit -= kMoreWidth + kGap;
  float x = left;
  bool fits = true;
  for (const PerformanceSource& source : kPerformanceSources) {
    fits = fits && x + source.width <= limit;
    if (!fits) {
      HideControl(source.stripTag);
      continue;
    }
    PlaceControl(source.stripTag, {x, top, x + source.width, bottom});
    x += source.width + kGap;
  }
  HideControl(all ? kTagPerformanceLink : kTagLinkMatrixButton);
  if (all) return PlaceControl(kTagLinkMatrixButton, {x, top, x + kMatrixWidth, bottom});
  PlaceControl(kTagPerformanceLink, {x, top, x + kMoreWidth, bottom});
}

}  // namespace zarvine
