#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

namespace iplug {

// Straight RGBA bytes, top row first.
struct Picture {
  int width = 0, height = 0;
  std::vector<uint8_t> rgba;
};

// PNG, JPEG or HEIF, told apart by their content; larger ones are averaged down until the longer
// side fits. None when the bytes are something else or broken, or the picture is absurdly large.
std::optional<Picture> DecodePicture(std::span<const uint8_t> file, int longestSide);

// At 96 dpi, smaller where the longer side wouldn't fit, on transparent black. Nothing that the
// drawing names outside itself is loaded. None when there is nothing to draw, or over 32 MiB.
std::optional<Picture> DecodeSvg(std::span<const uint8_t> file, int longestSide);

}  // namespace iplug
