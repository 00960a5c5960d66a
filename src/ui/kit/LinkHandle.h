#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

// The L from which a modulation source (ModSourceId) is linked. `selected`: it is on its way.
void DrawLinkHandle(IGraphics& g, const IRECT& r, int source, bool selected, bool hovered);

}  // namespace zarvine
