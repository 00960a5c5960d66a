#include "ui/oscillator/ArpRetrigToggleButton.h"

namespace zarvine {

ArpRetrigToggleButton::ArpRetrigToggleButton(const IRECT& r, int param, const IVStyle& style,
                                             const std::string& label)
    : IVToggleControl(r, param, "", style, label, label) {}

}  // namespace zarvine
