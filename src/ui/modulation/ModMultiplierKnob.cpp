#include "ui/modulation/ModMultiplierKnob.h"

#include "ui/shell/Editor.h"
#include "ui/shell/PlainLook.h"

namespace zarvine {

ModMultiplierKnob::ModMultiplierKnob(const IRECT& r, int param, bool opensLeft)
    : IControl(r, param), mOpensLeft(opensLeft) {}

void ModMultiplierKnob::OnAttached() { EditorOf(*this).companions.push_back(this); }

void ModMultiplierKnob::Draw(IGraphics& g) { DrawPlainLook(g, *this, ""); }

}  // namespace zarvine
