#include "fxedition/ui/block/BlockBuilder.h"

#include "framework/graphics/StockControls.h"
#include "fxedition/ui/ValueBox.h"
#include "fxedition/ui/links/ModMultiplierKnob.h"
#include "fxedition/ui/links/ModulatableKnob.h"
#include "ui/kit/EditorStyles.h"

namespace fxedition {

void BlockBuilder::AddPanel(const IRECT& r, const IColor& colour) {
  Add(new IPanelControl(r, colour));
}

void BlockBuilder::AddText(const IRECT& r, const std::string& text, float size,
                           const IColor& colour, Align align) {
  Add(new ITextControl(r, text,
                       {.size = size, .colour = colour, .font = "Roboto-Bold", .align = align}));
}

void BlockBuilder::AddKnob(int param, const char* caption, int column, float top,
                           const IColor& colour) {
  const float x = Column(column);
  auto* knob = Add(new ModulatableKnob({x - 35, top - 30, x + kKnob + 35, top + kKnob + 40}, param,
                                       caption, KnobStyle(colour), ModulatableKnob::kLabelled));
  panel.knobs.push_back(knob);
  Add(new ValueBox({x - 18, top + 80, x + kKnob + 18, top + 102}, param));
  mKnobs.push_back({param, page, x, top});
}

void BlockBuilder::AddLinks() {
  for (const Knob& knob : mKnobs) {
    page = knob.page;
    const float x = knob.x + 50;
    Add(new ModMultiplierKnob({x, knob.top + 5, x + 1, knob.top + 45}, knob.param));
  }
}

}  // namespace fxedition
