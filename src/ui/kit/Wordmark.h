#pragma once

#include <string_view>

#include "ui/kit/Toolkit.h"

namespace zarvine {

// Names in the lettering of the instrument and its maker, as large as fits in the middle of `r`.
// Returns where they stand. Knows the letters of ZARVINE and QUENDRY.
IRECT DrawWordmark(IGraphics& g, const IRECT& r, std::string_view word, const IColor& colour);

// The maker's sign: a Q with a wave in it.
void DrawMakerSign(IGraphics& g, const IRECT& r);

}  // namespace zarvine
