#include "ui/oscillator/CustomWaveEditor.h"

#include "ui/kit/PlainLook.h"

namespace zarvine {

CustomWaveEditor::CustomWaveEditor(const IRECT& r) : IControl(r) {}

void CustomWaveEditor::Draw(IGraphics& g) { DrawPlainLook(g, *this, "WAVE"); }

}  // namespace zarvine
