#include "ui/oscillator/ForwardingToggleControl.h"

namespace zarvine {

ForwardingToggleControl::ForwardingToggleControl(const IRECT& r, int param, const IVStyle& style,
                                                 const std::string& offText,
                                                 const std::string& onText)
    : IVToggleControl(r, param, "", style, offText, onText) {}

}  // namespace zarvine
