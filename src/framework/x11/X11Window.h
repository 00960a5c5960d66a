#pragma once

#include <memory>
#include <optional>
#include <string>

#include "framework/graphics/Images.h"
#include "framework/graphics/PlatformWindow.h"

namespace iplug::igraphics {

// A window on an X11 desktop: what programs and modules hand to SetWindowMaker.
std::unique_ptr<PlatformWindow> MakeX11Window(IGraphics& graphics);

// Brings the top-level window with this title to the front, whichever program it belongs to. Only
// windows that MakeX11Window made count. False: there is none.
bool ActivateX11Window(const std::string& title);

// In pixels. None: there is no display.
std::optional<PixelSize> LargestMonitor();

}  // namespace iplug::igraphics
