#include "ui/oscillator/ForwardingCaptionControl.h"

namespace zarvine {

ForwardingCaptionControl::ForwardingCaptionControl(const IRECT& r, int param, const IText& style)
    : ICaptionControl(r, param, style) {}

}  // namespace zarvine
