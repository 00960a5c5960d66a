#pragma once

#include <span>
#include <string>

namespace zarvine {

// The level of the loudest sample. What is no number doesn't count.
float PeakLevel(std::span<const float> samples);

// Writes 16 bits a sample; `fullScale` is the level that becomes the highest. The whole file or
// none: an old one stays until the new one is complete.
bool WriteWav16(const std::string& path, std::span<const float> samples, int channels, int rate,
                double fullScale);
// The same with floats, which are kept as they are.
bool WriteWavFloat(const std::string& path, std::span<const float> samples, int channels, int rate);

}  // namespace zarvine
