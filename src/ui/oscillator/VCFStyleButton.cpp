#include "ui/oscillator/VCFStyleButton.h"

#include "ui/kit/PlainLook.h"

namespace zarvine {

VCFStyleButton::VCFStyleButton(const IRECT& r, int param, int filterStyle, const std::string& label)
    : IControl(r, param), mFilterStyle(filterStyle), mLabel(label) {}

void VCFStyleButton::Draw(IGraphics& g) { DrawPlainLook(g, *this, mLabel); }

}  // namespace zarvine
