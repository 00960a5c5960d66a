// The decoder is a library in one header; it is compiled here only, without our warnings.
#include "framework/graphics/StbImage.h"

#include <climits>

#define STB_IMAGE_IMPLEMENTATION
#define STB_IMAGE_STATIC  // another library in the same process may carry its own
#define STBI_ONLY_PNG
#define STBI_ONLY_JPEG
#define STBI_NO_STDIO
#include <stb/stb_image.h>

namespace iplug::igraphics {

bool DecodePngOrJpeg(std::span<const uint8_t> file, int& width, int& height,
                     std::vector<uint8_t>& rgba) {
  if (file.size() > INT_MAX) return false;
  int channels = 0;
  stbi_uc* pixels =
      stbi_load_from_memory(file.data(), int(file.size()), &width, &height, &channels, 4);
  if (!pixels) return false;
  rgba.assign(pixels, pixels + size_t(width) * size_t(height) * 4);
  stbi_image_free(pixels);
  return true;
}

}  // namespace iplug::igraphics
