#include "support/FullEditor.h"

#include "framework/graphics/StockControls.h"
#include "framework/graphics/VectorControls.h"

using namespace iplug;
using namespace iplug::igraphics;

namespace {

PluginConfig MakeConfig() {
  PluginConfig config;
  config.parameters = FullEditor::kParameters;
  config.channelIO = "0-0";
  config.name = "Full editor";
  return config;
}

const IVStyle& Style() {
  static const IVStyle style = [] {
    IVStyle s;
    s.labelText = {.size = 12, .colour = {255, 220, 220, 220}, .font = "Roboto-Medium"};
    s.valueText = s.labelText;
    s.roundness = 0.3f;
    return s;
  }();
  return style;
}

}  // namespace

FullEditor::FullEditor(float scale) : PluginBase({}, MakeConfig()) {
  for (int i = 0; i < kParameters; ++i) {
    GetParam(i)->DefineDouble("P" + std::to_string(i), i % 100, 0, 100, 0.1, "%");
  }
  SetEditorFactories(
      [=, this] { return std::make_unique<IGraphics>(this, kWidth, kHeight, 0, scale); },
      [this](IGraphics& graphics) {
        if (graphics.ControlCount() == 0) AttachAll(graphics);
      });
}

// Blocks of ten widgets in rows, page upon page; only the first page is shown.
void FullEditor::AttachAll(IGraphics& graphics) {
  graphics.AttachControl(new IPanelControl(graphics.Bounds(), {255, 20, 25, 35}));
  constexpr int kColumns = 32;
  constexpr float kCellWidth = float(kWidth) / kColumns, kCellHeight = float(kHeight) / 25;
  for (int i = 1; i < kControls; ++i) {
    const int place = (i - 1) % kVisible;
    const float x = float(place % kColumns) * kCellWidth, y = float(place / kColumns) * kCellHeight;
    const IRECT r{x + 2, y + 2, x + kCellWidth - 2, y + kCellHeight - 2};
    const int param = i % kParameters;
    IControl* control = nullptr;
    switch (i % 10) {
      case 0:
        control = new IPanelControl(r, {255, 45, 50, 62}, true);
        break;
      case 1:
        control = new ITextControl(r, "OSC " + std::to_string(i), Style().labelText);
        break;
      case 2:
      case 3:
        control = new IVToggleControl(r, param, "", Style(), "OFF", "ON");
        break;
      case 4:
      case 5:
        control = new ICaptionControl(r, param, Style().valueText);
        break;
      default:
        control = new IVKnobControl(r, param, "Cutoff", Style());
        break;
    }
    control->mHide = i > kVisible;
    graphics.AttachControl(control, i);
    if (i == 456) knob = control;
  }
}
