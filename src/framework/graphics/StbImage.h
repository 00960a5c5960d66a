#pragma once

#include <cstdint>
#include <span>
#include <vector>

namespace iplug::igraphics {

// PNG or JPEG to straight RGBA bytes; false when the bytes are neither, or broken.
bool DecodePngOrJpeg(std::span<const uint8_t> file, int& width, int& height,
                     std::vector<uint8_t>& rgba);

}  // namespace iplug::igraphics
