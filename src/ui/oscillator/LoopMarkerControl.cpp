#include "ui/oscillator/LoopMarkerControl.h"

#include "ui/kit/PlainLook.h"
#include "ui/shell/Editor.h"

namespace zarvine {

LoopMarkerControl::LoopMarkerControl(const IRECT& r, int param, const IColor& colour)
    : IControl(r, param), mColour(colour) {
  mIgnoreMouse = true;
}

void LoopMarkerControl::OnAttached() { EditorOf(*this).markers.push_back(this); }

void LoopMarkerControl::Draw(IGraphics& g) { DrawPlainLook(g, *this, ""); }

}  // namespace zarvine
