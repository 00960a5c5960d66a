#pragma once

#include "ui/Toolkit.h"

namespace zarvine {

class Zarvine;

// The panel with the keyboard at the bottom of the window.
void BuildBottomPanel(Zarvine& plugin, IGraphics& graphics);
void LayoutBottomPanel(Zarvine& plugin, IGraphics& graphics);

}  // namespace zarvine
