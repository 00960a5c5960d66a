#include "ui/oscillator/LoopRegionControl.h"

#include "ui/kit/PlainLook.h"
#include "ui/shell/Editor.h"

namespace zarvine {

LoopRegionControl::LoopRegionControl(const IRECT& r, int param) : IControl(r, param) {
  mIgnoreMouse = true;
}

void LoopRegionControl::OnAttached() { EditorOf(*this).markers.push_back(this); }

void LoopRegionControl::Draw(IGraphics& g) { DrawPlainLook(g, *this, ""); }

}  // namespace zarvine
