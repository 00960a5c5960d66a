#include "ui/oscillator/WaveformMarkerControl.h"

#include "ui/kit/PlainLook.h"
#include "ui/shell/Editor.h"

namespace zarvine {

WaveformMarkerControl::WaveformMarkerControl(const IRECT& r, int param, const IColor& colour)
    : IControl(r, param), mColour(colour) {
  mIgnoreMouse = true;
}

void WaveformMarkerControl::OnAttached() { EditorOf(*this).markers.push_back(this); }

void WaveformMarkerControl::Draw(IGraphics& g) { DrawPlainLook(g, *this, ""); }

}  // namespace zarvine
