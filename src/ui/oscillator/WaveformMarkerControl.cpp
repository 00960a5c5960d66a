#include "ui/oscillator/WaveformMarkerControl.h"

#include "ui/shell/Editor.h"
#include "ui/shell/PlainLook.h"

namespace zarvine {

WaveformMarkerControl::WaveformMarkerControl(const IRECT& r, int param, const IColor& colour)
    : IControl(r, param), mColour(colour) {}

void WaveformMarkerControl::OnAttached() { EditorOf(*this).markers.push_back(this); }

void WaveformMarkerControl::Draw(IGraphics& g) { DrawPlainLook(g, *this, ""); }

}  // namespace zarvine
