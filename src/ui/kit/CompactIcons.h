#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

// Icons of the small buttons, drawn as large as the place that they get.

using IconPainter = void (*)(IGraphics& g, const IRECT& place, const IColor& colour);

void DrawGearIcon(IGraphics& g, const IRECT& place, const IColor& colour);
void DrawSpectrumIcon(IGraphics& g, const IRECT& place, const IColor& colour);
void DrawWarningIcon(IGraphics& g, const IRECT& place, const IColor& colour);
void DrawKeyboardIcon(IGraphics& g, const IRECT& place, const IColor& colour);
void DrawBigKeysIcon(IGraphics& g, const IRECT& place, const IColor& colour);
void DrawMacrosIcon(IGraphics& g, const IRECT& place, const IColor& colour);
// Two arrows that chase one another, turned by `degrees`.
void DrawRescanIcon(IGraphics& g, const IRECT& place, const IColor& colour, float degrees);

}  // namespace zarvine
