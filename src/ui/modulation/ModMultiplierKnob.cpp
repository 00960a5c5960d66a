#include "ui/modulation/ModMultiplierKnob.h"

#include "ui/kit/PlainLook.h"
#include "ui/shell/Editor.h"

namespace zarvine {

ModMultiplierKnob::ModMultiplierKnob(const IRECT& r, int param, bool opensLeft)
    : IControl(r, param), mOpensLeft(opensLeft) {
  mIgnoreMouse = true;
}

void ModMultiplierKnob::OnAttached() { EditorOf(*this).companions.push_back(this); }

void ModMultiplierKnob::Draw(IGraphics& g) { DrawPlainLook(g, *this, ""); }

}  // namespace zarvine
