/*
 * Finds the peak of float samples and writes them as WAV files, in 16 bits or as floats. Both
 * writers fill a PartialFile under its own name and commit it only after the file was closed
 * without an error.
 */
#include "media/WavExport.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <vector>

#include "framework/media/WavFile.h"
#include "framework/os/Files.h"

namespace zarvine {

float PeakLevel(std::span<const float> samples) {
  float peak = 0;
  for (const float sample : samples) {
    const float level = std::abs(sample);
    if (level > peak && std::isfinite(level)) peak = level;
  }
  return peak;
}

bool WriteWav16(const std::string& path, std::span<const float> samples, int channels, int rate,
                double fullScale) {
  constexpr size_t kAtOnce = 32768;  // frames
  const iplug::PartialFile place(path);
  iplug::WavWriter file(place.Name(), rate, channels, iplug::WavWriter::Format::Pcm16);
  std::vector<int16_t> part;
  while (!samples.empty()) {
    // Whole frames at a time, so a block never splits one; `channels` must be at least 1.
    const size_t count = std::min(kAtOnce * size_t(channels), samples.size());
    part.clear();
    for (const float sample : samples.first(count)) {
      // With a `fullScale` of 2, a sample of 1 becomes 0.5 and is stored as 16383, while -3 is
      // clamped and stored as -32767.
      const double value = std::isfinite(sample) ? std::clamp(sample / fullScale, -1.0, 1.0) : 0;
      part.push_back(int16_t(value * 32767));
    }
    file.Write(part.data(), count / size_t(channels));
    samples = samples.subspan(count);
  }
  return file.Close() && place.Commit();
}

bool WriteWavFloat(const std::string& path, std::span<const float> samples, int channels,
                   int rate) {
  const iplug::PartialFile place(path);
  iplug::WavWriter file(place.Name(), rate, channels, iplug::WavWriter::Format::Float32);
  file.Write(samples.data(), samples.size() / size_t(channels));
  return file.Close() && place.Commit();
}

}  // namespace zarvine
