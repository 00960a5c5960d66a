#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

// Cards that lie over the dimmed editor: settings, news, about.

inline const IColor kCardLine = IColor::Opaque(60, 60, 70);

IRECT CardRect(const IRECT& editor, float width, float height);  // in its middle, with a margin
void DrawCard(IGraphics& g, const IRECT& editor, const IRECT& card);
void DrawCloseBox(IGraphics& g, const IRECT& box, bool hovered);

}  // namespace zarvine
