#include "ui/oscillator/ForwardingPanelControl.h"

namespace zarvine {

ForwardingPanelControl::ForwardingPanelControl(const IRECT& r, const IColor& colour, bool frame)
    : IPanelControl(r, colour, frame) {}

}  // namespace zarvine
