#include "ui/oscillator/LFORetrigToggleButton.h"

namespace zarvine {

LFORetrigToggleButton::LFORetrigToggleButton(const IRECT& r, int param, const IVStyle& style,
                                             const std::string& label)
    : IVToggleControl(r, param, "", style, label, label) {}

}  // namespace zarvine
