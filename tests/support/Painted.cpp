/*
 * Records drawing calls into a CommandList and paints such lists into an image without any window.
 */
#include "support/Painted.h"

#include "framework/graphics/CanvasRaster.h"
#include "framework/graphics/FramePainter.h"

using namespace iplug::igraphics;

TestImage PaintLists(Canvas& canvas, const std::vector<const CommandList*>& lists, int width,
                     int height) {
  TestImage image(width, height);
  FramePainter(canvas.Raster()).Paint(lists, image.View());
  return image;
}

TestImage Painted(int width, int height, const std::function<void(Canvas&)>& draw, float scale) {
  Canvas canvas(1);
  // From here on the size is in pixels, rounded down: 15 units at scale 1.5 give 22.
  width = int(float(width) * scale);
  height = int(float(height) * scale);
  canvas.SetSurface(width, height, scale, 1);
  CommandList list;
  canvas.BeginList(list);
  draw(canvas);
  canvas.EndList();
  return PaintLists(canvas, {&list}, width, height);
}
