#pragma once

#include <functional>
#include <vector>

#include "framework/graphics/Canvas.h"
#include "support/ImageCompare.h"

// The pixels of recorded lists, all painted anew.
TestImage PaintLists(iplug::igraphics::Canvas& canvas,
                     const std::vector<const iplug::igraphics::CommandList*>& lists, int width,
                     int height);

// What a few drawing calls look like on black; width and height in layout units.
TestImage Painted(int width, int height, const std::function<void(iplug::igraphics::Canvas&)>& draw,
                  float scale = 1);
