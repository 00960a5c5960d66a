#include "ui/oscillator/WaveformMenu.h"

#include "ui/kit/PlainLook.h"

namespace zarvine {

WaveformMenu::WaveformMenu(const IRECT& r, int param) : IControl(r, param) {}

void WaveformMenu::Draw(IGraphics& g) { DrawPlainLook(g, *this, ""); }

}  // namespace zarvine
