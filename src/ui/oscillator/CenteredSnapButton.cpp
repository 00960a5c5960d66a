#include "ui/oscillator/CenteredSnapButton.h"

#include "ui/kit/PlainLook.h"

namespace zarvine {

CenteredSnapButton::CenteredSnapButton(const IRECT& r, int param, const std::string& label)
    : IControl(r, param), mLabel(label) {}

void CenteredSnapButton::Draw(IGraphics& g) { DrawPlainLook(g, *this, mLabel); }

}  // namespace zarvine
