#include "ui/kit/DebugOverlay.h"

#include <cstdio>

namespace zarvine {

DebugOverlay::DebugOverlay(const IRECT& r) : IControl(r) { mIgnoreMouse = true; }

void DebugOverlay::Draw(IGraphics& g) {
  if (!showing) return;
  const double scale = g.DrawScale();
  char text[64];
  std::snprintf(text, sizeof text, "RESIZING TO: %.0fx%.0f", targetWidth * scale,
                targetHeight * scale);
  g.FillRect({200, 50, 50, 0}, mRECT);
  g.DrawText({.size = 20, .colour = IColor::Opaque(255, 255, 0)}, text, mRECT);
}

}  // namespace zarvine
