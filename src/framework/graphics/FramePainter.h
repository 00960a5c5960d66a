#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <vector>

#include "framework/graphics/CommandList.h"
#include "framework/graphics/PixelRect.h"

namespace iplug::igraphics {

class CanvasRaster;

// Keeps a window's pixels up to date. The window is cut into tiles of 64 x 64 pixels; only tiles
// whose commands differ from the last frame's are painted again. UI thread only.
class FramePainter {
 public:
  explicit FramePainter(CanvasRaster& raster);
  ~FramePainter();

  // Brings `target` up to date with the lists of all visible controls, bottom one first, and
  // returns which pixels changed. The target must still hold what the last call left there; after a
  // change of size, or after Invalidate, everything is painted. The result lives until the next
  // call.
  std::span<const PixelRect> Paint(std::span<const CommandList* const> lists,
                                   const PixelView& target);
  void Invalidate();

  int PaintedTiles() const;  // by the last call

 private:
  struct Frame;
  std::unique_ptr<Frame> mFrame;
};

}  // namespace iplug::igraphics
