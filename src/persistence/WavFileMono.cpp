/*
 * Turns a WAV file into one channel of floats. The file is read whole, FindSound goes through its
 * chunks for the format and the sound's bytes, and each frame is then decoded and averaged over
 * its channels. The sample rate is neither applied nor reported. On failure the result is left
 * empty.
 */
#include "persistence/WavFileMono.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstdint>
#include <cstring>
#include <string_view>

#include "framework/os/Files.h"

namespace zarvine {

namespace {

// A header may promise more than the file holds. What is missing is silence, within reason.
constexpr size_t kMostMissing = 16 << 20;  // bytes

enum Coding { kPcm = 1, kFloat = 3 };

// Has the layout of the first 16 bytes of a "fmt " chunk, since it is copied from there as it is.
// Order and sizes of the fields must stay.
struct WavFormat {
  uint16_t coding = 0, channels = 0;
  uint32_t rate = 0, byteRate = 0;
  uint16_t frameBytes = 0, bits = 0;
};
static_assert(sizeof(WavFormat) == 16 && std::endian::native == std::endian::little);

template <typename T>
T Read(const char* bytes) {
  T value;
  // Copied rather than cast, because a value may lie at any address in the file.
  std::memcpy(&value, bytes, sizeof value);
  return value;
}

double Decode(const WavFormat& format, const char* sample) {
  if (format.coding == kFloat) {
    const float value = format.bits == 32 ? Read<float>(sample) : 0;
    // One infinite or undefined value would spoil the mean of its whole frame, so it counts as
    // silence.
    return std::isfinite(value) ? value : 0;
  }
  switch (format.bits) {
    case 16:
      return Read<int16_t>(sample) / 32768.0;
    case 24:
      // The low two bytes are unsigned and the top one carries the sign: 00 00 80 gives -128 *
      // 65536 / 8388608 = -1.
      return (Read<uint16_t>(sample) | int8_t(sample[2]) * 65536) / 8388608.0;
    case 32:
      return Read<int32_t>(sample) / 2147483648.0;
    default:
      return 0;
  }
}

// The sound's bytes, and the format told before them; empty when there is none.
std::string FindSound(std::string_view file, WavFormat& format) {
  if (file.size() < 12 || file.substr(0, 4) != "RIFF" || file.substr(8, 4) != "WAVE") return {};
  file.remove_prefix(12);
  while (file.size() >= 8) {
    const std::string_view name = file.substr(0, 4);
    const size_t size = Read<uint32_t>(file.data() + 4);
    file.remove_prefix(8);
    if (name == "data") {
      std::string sound(file.substr(0, size));
      // With 100 MiB promised and 1 MiB there, the sound becomes 17 MiB, the last 16 of them
      // zeros.
      sound.resize(std::min(size, sound.size() + kMostMissing));
      return sound;
    }
    if (name == "fmt " && size >= sizeof format && file.size() >= sizeof format) {
      format = Read<WavFormat>(file.data());
    }
    // Chunks are padded to an even length, so one of 5 bytes takes 6. A size beyond the end of the
    // file ends the search.
    file.remove_prefix(std::min(size + size % 2, file.size()));
  }
  return {};
}

}  // namespace

bool ReadWavFileMono(const std::string& path, std::vector<float>& samples) {
  samples.clear();
  std::string file;
  if (!iplug::ReadWholeFile(path, file)) return false;
  WavFormat format;
  const std::string sound = FindSound(file, format);
  // Without a format chunk before the sound there are 0 channels. Fewer than 8 bits would make
  // frameBytes 0 and the division below impossible.
  if (format.channels == 0 || format.bits < 8) return false;
  if (format.coding != kPcm && format.coding != kFloat) return false;

  const size_t sampleBytes = format.bits / 8, frameBytes = sampleBytes * format.channels;
  // An incomplete last frame is dropped: 20 bytes of 24-bit stereo, at 6 bytes a frame, give 3
  // frames.
  samples.resize(sound.size() / frameBytes);
  for (size_t frame = 0; frame < samples.size(); ++frame) {
    double sum = 0;
    for (size_t c = 0; c < format.channels; ++c) {
      sum += Decode(format, &sound[frame * frameBytes + c * sampleBytes]);
    }
    samples[frame] = float(sum / format.channels);
  }
  return !samples.empty();
}

}  // namespace zarvine
