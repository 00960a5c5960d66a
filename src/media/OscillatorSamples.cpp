// Loads samples into oscillators.
#include <algorithm>
#include <array>

#include "framework/media/WavFile.h"
#include "plugin/Zarvine.h"

namespace zarvine {

namespace {

// The mean of the file's channels; null when nothing can be read.
std::shared_ptr<const SampleBuffer> ReadSample(const std::string& path) {
  iplug::WavReader file(path);
  if (!file.Ok() || file.Frames() == 0) return nullptr;
  const size_t channels = size_t(file.Channels());
  std::vector<float> samples, piece(4096 * channels);
  samples.reserve(file.Frames());
  while (const uint64_t frames = file.ReadFloat(piece.data(), 4096)) {
    for (size_t frame = 0; frame < frames; ++frame) {
      double sum = 0;
      for (size_t c = 0; c < channels; ++c) sum += piece[frame * channels + c];
      samples.push_back(float(sum / double(channels)));
    }
  }
  if (samples.empty()) return nullptr;
  return std::make_shared<SampleBuffer>(std::move(samples), file.Rate());
}

}  // namespace

bool Zarvine::LoadOscillatorSample(int oscillator, const std::string& path) {
  if (oscillator < 0 || oscillator >= kOscillators) return false;
  OscillatorMedia& source = media[size_t(oscillator)];
  const std::string before = source.samplePath;
  const auto sample = ReadSample(path);
  source = {};
  source.samplePath = path;
  source.sampleMissing = !sample && !path.empty();
  engines[size_t(oscillator)].sample.Set(sample);
  if (sample || path.empty()) RecordSamplePathEdit(oscillator, before, path);
  return sample != nullptr;
}

void Zarvine::ClearOscillatorSample(int oscillator) { LoadOscillatorSample(oscillator, ""); }

}  // namespace zarvine
