#include "ui/shell/BottomPanel.h"

#include <cstdio>

#include "framework/graphics/KeyboardControls.h"
#include "framework/graphics/StockControls.h"
#include "plugin/Zarvine.h"
#include "ui/main/BottomKeyboardOctaveButton.h"
#include "ui/main/ForwardingKeyboardControl.h"
#include "ui/shell/ControlTags.h"
#include "ui/shell/EditorStyles.h"

namespace zarvine {

namespace {

constexpr float kEdge = 5;            // around everything on the panel
constexpr float kWheelColumn = 75;    // from the left edge of the window
constexpr float kSourceRow = 25;      // above the keyboard
constexpr float kNarrowWindow = 680;  // there the row above the keyboard is a double one
constexpr int kModulationController = 1;

constexpr int kHiddenWithKeyboard[] = {
    kTagKeyboard,   kTagOctaveDown, kTagOctaveUp,         kTagFewerOctaves,     kTagMoreOctaves,
    kTagPitchWheel, kTagModWheel,   kTagBendRangeCaption, kTagWheelRatioCaption};

IControl* WheelCaption(const Zarvine& plugin, int param, const char* format, const IColor& colour) {
  const IText style{.size = 13, .colour = colour, .font = "Roboto-Bold"};
  return new ILambdaControl({}, [=, &plugin](IGraphics& g, const IRECT& r) {
    char text[32];
    std::snprintf(text, sizeof text, format, plugin.ParamValue(param));
    g.DrawText(style, text, r);
  });
}

}  // namespace

void BuildBottomPanel(Zarvine& plugin, IGraphics& graphics) {
  const auto attach = [&](IControl* control, int tag) { graphics.AttachControl(control, tag); };
  attach(new IPanelControl({}, kPanelColour), kTagBottomPanel);
  attach(new IPanelControl({}, kPanelColour), kTagSourceRow);
  attach(new IWheelControl({}), kTagPitchWheel);
  attach(new IWheelControl({}, kModulationController), kTagModWheel);
  attach(WheelCaption(plugin, kParamPitchBendRange, "%.0f st", {200, 180, 220, 255}),
         kTagBendRangeCaption);
  attach(WheelCaption(plugin, kParamModWheelRatio, "x%.2f", {200, 255, 180, 100}),
         kTagWheelRatioCaption);
  graphics.GetControlWithTag(kTagBendRangeCaption)->SetIgnoreMouse(true);
  graphics.GetControlWithTag(kTagWheelRatioCaption)->SetIgnoreMouse(true);

  using Octaves = BottomKeyboardOctaveButton;
  attach(new Octaves({}, plugin, -1, Octaves::kShift), kTagOctaveDown);
  attach(new Octaves({}, plugin, 1, Octaves::kShift), kTagOctaveUp);
  attach(new Octaves({}, plugin, -1, Octaves::kCount), kTagFewerOctaves);
  attach(new Octaves({}, plugin, 1, Octaves::kCount), kTagMoreOctaves);
  plugin.editor.keyboard =
      graphics.AttachControl(new ForwardingKeyboardControl({}, plugin), kTagKeyboard);
}

void LayoutBottomPanel(Zarvine& plugin, IGraphics& graphics) {
  const auto place = [&](int tag, const IRECT& r) {
    IControl* control = graphics.GetControlWithTag(tag);
    if (!control) return;
    control->Hide(false);
    control->SetTargetAndDrawRECTs(r);
  };
  const IRECT bounds = graphics.Bounds();
  const float left = bounds.L, right = bounds.R, bottom = bounds.B;
  const IRECT panel{left, bottom - plugin.GetBottomPanelHeight(), right, bottom};
  place(kTagBottomPanel, panel);
  if (plugin.settings.hideBottomPanel) {
    place(kTagSourceRow, panel);
    for (const int tag : kHiddenWithKeyboard) {
      if (IControl* control = graphics.GetControlWithTag(tag)) control->Hide(true);
    }
    return;
  }

  const float top = panel.T + kEdge;
  const float rowBottom = top + (bounds.Width() < kNarrowWindow ? 2 : 1) * kSourceRow;
  place(kTagSourceRow, {left + kWheelColumn, top, right - kEdge, rowBottom});

  place(kTagPitchWheel, {left + 7, top + 2, left + 38, bottom - 47});
  place(kTagModWheel, {left + 42, top + 2, left + 73, bottom - 47});
  place(kTagBendRangeCaption, {left + 5, bottom - 52, left + 40, bottom - 38});
  place(kTagWheelRatioCaption, {left + 40, bottom - 52, left + 75, bottom - 38});

  const KeyboardStrip strip =
      ComputeKeyboardStripLayout({left + kWheelColumn, rowBottom, right - kEdge, bottom - kEdge});
  place(kTagOctaveDown, strip.leftUpper);
  place(kTagFewerOctaves, strip.leftLower);
  place(kTagKeyboard, strip.keyboard);
  place(kTagOctaveUp, strip.rightUpper);
  place(kTagMoreOctaves, strip.rightLower);
}

}  // namespace zarvine
