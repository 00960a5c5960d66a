#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

// What the buttons beside the sources have in common, which show and hide a panel.
struct PanelButtonColours {
  IColor fill, hoveredFill, outline, hoveredOutline;  // while the panel is shown
};
// The longest of the texts that fits is written.
void DrawPanelButton(IGraphics& g, const IControl& button, bool isOn,
                     const PanelButtonColours& colours, std::initializer_list<const char*> texts);

}  // namespace zarvine
