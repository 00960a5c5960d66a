/*
 * Places the three master knobs and the macro knobs, each with a name above and a control below.
 * AddKnob attaches a knob and remembers its multiplier companion together with the knob's left
 * edge. Companions get no rectangle until Layout, which sets them beside their knobs and repeats
 * that choice for the current window width.
 */
#include "fxedition/ui/topbar/TopKnobs.h"

#include "framework/graphics/StockControls.h"
#include "fxedition/engine/FxParamLayout.h"
#include "fxedition/ui/ControlTags.h"
#include "fxedition/ui/Editor.h"
#include "fxedition/ui/ValueBox.h"
#include "fxedition/ui/links/MacroLabelControl.h"
#include "fxedition/ui/links/MacroLinkButton.h"
#include "fxedition/ui/links/ModMultiplierKnob.h"
#include "fxedition/ui/links/ModulatableKnob.h"
#include "ui/kit/EditorStyles.h"
#include "ui/kit/SourceColours.h"

namespace fxedition {

namespace {

constexpr float kKnob = 58;

}  // namespace

void TopKnobs::AddKnob(float left, int param, const IColor& colour, int tag) {
  IGraphics& graphics = mEditor.graphics;
  graphics.AttachControl(
      new ModulatableKnob({left, 20, left + kKnob, 116}, param, "", KnobStyle(colour)), tag);
  mCompanions.push_back({graphics.AttachControl(new ModMultiplierKnob({}, param)), left});
}

void TopKnobs::Build() {
  IGraphics& graphics = mEditor.graphics;
  const IText title{.size = 18, .colour = IColor::Opaque(200, 200, 200), .font = "Roboto-Bold"};
  float left = 43;
  for (const char* name : {"M.Vol", "M.Cut", "M.Res"}) {
    // The companions added so far count the parameters: 0, 1 and 2 here. This relies on an empty
    // list at the start, on reading it before AddKnob, and on the three parameters being
    // consecutive.
    const int param = kParamMasterVolume + int(mCompanions.size());
    AddKnob(left, param, kPinkColour);
    graphics.AttachControl(new ITextControl({left, 5, left + kKnob, 52}, name, title));
    // The box is 58 + 36 = 94 wide at a pitch of 104, which leaves 10 between neighbours.
    graphics.AttachControl(new ValueBox({left - 18, 103, left + kKnob + 18, 125}, param));
    left += 104;
  }
  left = 351.5f;
  for (int macro = 0; macro < kMacros; ++macro) {
    AddKnob(left, kParamMacro + macro, ModSourceColour(macro), kTagMacroKnob + macro);
    graphics.AttachControl(new MacroLabelControl({left, 5, left + kKnob, 52}, macro),
                           kTagMacroLabel + macro);
    graphics.AttachControl(new MacroLinkButton({left + 19, 103, left + 39, 121}, macro),
                           kTagMacroLink + macro);
    left += 83;
  }
}

void TopKnobs::Layout() {
  for (const auto& [companion, knob] : mCompanions) {
    // A companion opens on its knob's left only where the window's edge would cut it: there it
    // looks like the neighbour's.
    companion->opensLeft = knob + 76 > float(mEditor.graphics.Width());
    const float x = companion->opensLeft ? knob - 7.5f : knob + 50;
    companion->SetTargetAndDrawRECTs({x, 25, x + 1, 65});
  }
}

}  // namespace fxedition
