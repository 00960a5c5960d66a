#pragma once

#include "framework/graphics/IControl.h"
#include "framework/graphics/IGraphics.h"
#include "framework/graphics/IPopupMenu.h"

// The names of the control toolkit, for all controls of the instrument's editor.
namespace zarvine {
using namespace iplug;             // NOLINT(google-build-using-namespace)
using namespace iplug::igraphics;  // NOLINT(google-build-using-namespace)
}  // namespace zarvine
