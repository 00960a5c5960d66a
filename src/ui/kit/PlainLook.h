#pragma once

#include <string>

#include "ui/kit/Toolkit.h"

namespace zarvine {

// Frame, label and value: what a control shows until it has a look of its own. Nothing is drawn
// for one without a label.
void DrawPlainLook(IGraphics& g, const IControl& control, const std::string& label);

}  // namespace zarvine
