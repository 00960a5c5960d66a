#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

#include "framework/graphics/CommandList.h"
#include "framework/graphics/ShapeMasks.h"

namespace iplug::igraphics {

// One line of text as glyphs, for an em of 1: all lengths grow with the size, so a text measures
// the same at every scale. The size that callers give is ascent plus descent.
struct GlyphRun {
  std::vector<PlacedGlyph> glyphs;
  float width = 0;
  float left = 0, top = 0, right = 0, bottom = 0;  // ink, from the start of the baseline
  float emPerSize = 1;
  float baselinePerSize = 1;  // below the top of the line
  uint64_t hash = 0;
};

// UI thread only. The run stays valid until the next call. An unknown font name gives
// Roboto-Regular; characters that a font lacks come from the system's fonts.
const GlyphRun& FindRun(std::string_view font, std::string_view text);

// Coverage of one glyph, its corner counted from the glyph's origin. UI thread only.
Mask RenderGlyph(uint32_t glyph, float emPixels, float shiftX, float shiftY, float degrees);

}  // namespace iplug::igraphics
