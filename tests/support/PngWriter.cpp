#include "support/PngWriter.h"

#include <zlib.h>

#include <fstream>

namespace {

std::string BigEndian(uint32_t value) {
  return {char(value >> 24), char(value >> 16), char(value >> 8), char(value)};
}

void WriteChunk(std::ostream& file, std::string chunk) {  // four letters, then the data
  const auto* bytes = reinterpret_cast<const Bytef*>(chunk.data());
  file << BigEndian(uint32_t(chunk.size() - 4)) << chunk
       << BigEndian(uint32_t(crc32(0, bytes, uInt(chunk.size()))));
}

}  // namespace

// Each row as its difference to the one above, packed lightly: people look at many pictures, and
// the time to write one is what they wait for.
bool WriteRgbaPng(const std::string& path, int width, int height,
                  const std::vector<uint8_t>& rgba) {
  constexpr uint8_t kUp = 2;
  const size_t row = size_t(width) * 4;
  std::vector<uint8_t> filtered((row + 1) * size_t(height));
  for (size_t y = 0, to = 0; y < size_t(height); ++y) {
    const uint8_t* from = rgba.data() + y * row;
    filtered[to++] = kUp;
    for (size_t x = 0; x < row; ++x)
      filtered[to++] = uint8_t(from[x] - (y > 0 ? from[x - row] : 0));
  }
  uLongf size = compressBound(uLong(filtered.size()));
  std::string data(4 + size, '\0');
  data.replace(0, 4, "IDAT");
  compress2(reinterpret_cast<Bytef*>(data.data()) + 4, &size, filtered.data(),
            uLong(filtered.size()), Z_BEST_SPEED);
  data.resize(4 + size);

  std::ofstream file(path, std::ios::binary);
  file << "\x89PNG\r\n\x1a\n";
  const std::string format{8, 6, 0, 0, 0};  // bits, RGBA, deflate, filters, not interlaced
  WriteChunk(file, "IHDR" + BigEndian(uint32_t(width)) + BigEndian(uint32_t(height)) + format);
  WriteChunk(file, std::move(data));
  WriteChunk(file, "IEND");
  return bool(file.flush());
}
