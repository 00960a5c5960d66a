#pragma once

#include <string>
#include <vector>

#include "framework/graphics/Canvas.h"

namespace iplug::igraphics {

// Lines no wider than `width`. A word that is wider itself, such as a path, is cut between two
// characters. A line feed begins a new line; there is always one.
std::vector<std::string> WrapText(const Canvas& canvas, const IText& style, const std::string& text,
                                  float width);

}  // namespace iplug::igraphics
