#pragma once

#include "framework/graphics/Types.h"

namespace zarvine {

// Whatever shows a modulation source has its colour: its handle, its rings, its links.
iplug::igraphics::IColor ModSourceColour(int source);  // ModSourceId

}  // namespace zarvine
