// The encoder is a library in one header; it is compiled here only, without our warnings.
#include "support/PngWriter.h"

#define STB_IMAGE_WRITE_IMPLEMENTATION
#define STB_IMAGE_WRITE_STATIC
#include <stb/stb_image_write.h>

bool WriteRgbaPng(const std::string& path, int width, int height,
                  const std::vector<uint8_t>& rgba) {
  return stbi_write_png(path.c_str(), width, height, 4, rgba.data(), width * 4) != 0;
}
