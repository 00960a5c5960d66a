#include "framework/shell/InputRing.h"

#include <algorithm>
#include <cmath>

namespace iplug {

namespace {
constexpr int kSmallestRing = 8192;                 // frames
constexpr double kPull = 0.005, kMostPull = 0.002;  // of the speed
constexpr double kMostSpare = 0.05;                 // seconds
}  // namespace

InputRing::InputRing(int pluginInputs, int streamChannels, int sampleRate, SampleFormat format)
    : pluginInputs(pluginInputs),
      ringChannels(streamChannels),
      ringCapacity(std::max(kSmallestRing, 2 * sampleRate)),  // two seconds
      inputSampleRate(sampleRate),
      inputFormat(format),
      ringSamples(size_t(pluginInputs) * size_t(ringCapacity)) {}

void InputRing::Write(const void* samples, int frames) {
  if (!samples) return;
  if (inputFormat == SampleFormat::Float32) {
    WriteSamples(static_cast<const float*>(samples), frames);
  } else {
    WriteSamples(static_cast<const double*>(samples), frames);
  }
}

template <typename Sample>
void InputRing::WriteSamples(const Sample* samples, int frames) {
  const int64_t write = ringWrite.load(std::memory_order_relaxed);
  const int64_t waiting = write - ringRead.load(std::memory_order_acquire);
  const int taken = int(std::clamp<int64_t>(ringCapacity - waiting, 0, frames));
  for (int j = 0; j < pluginInputs; ++j) {
    const Sample* channel = samples + (j < ringChannels ? j : 0) * int64_t(frames);
    double* ring = ringSamples.data() + j * ringCapacity;
    for (int i = 0; i < taken; ++i) ring[(write + i) % ringCapacity] = double(channel[i]);
  }
  writtenFrames = frames;
  ringWrite.store(write + taken, std::memory_order_release);
}

// The input's clock runs a little faster or slower than the output's, so what waits would run dry
// or pile up, with a gap each time. It is read that much faster or slower instead, by some cents at
// the start and a fraction of one later.
void InputRing::Read(double* output, int frames, double streamSampleRate) {
  const double ratio = streamSampleRate > 0 ? inputSampleRate / streamSampleRate : 1;
  const int64_t write = ringWrite.load(std::memory_order_acquire);
  int64_t read = ringRead.load(std::memory_order_relaxed);

  // Even when the next write comes right after this block.
  const double wanted =
      std::min(frames * ratio + writtenFrames + spareSeconds * inputSampleRate + 2,
               double(ringCapacity / 2));
  const bool isLate = double(write - read) > 4 * wanted;
  if (isLate || (!runs && double(write - read) >= wanted)) {
    read = write - int64_t(wanted);
    readFraction = 0;
    waiting = wanted;
    runs = true;
  }
  waiting += (double(write - read) - waiting) * std::min(1.0, frames * ratio / inputSampleRate);
  const double pull = std::clamp(kPull * (waiting / wanted - 1), -kMostPull, kMostPull);
  const double step = ratio * (1 + pull);

  for (int i = 0; i < frames; ++i) {
    if (runs && write - read <= 1) {  // no frames on either side of the position
      runs = false;
      spareSeconds = std::min(2 * spareSeconds, kMostSpare);
    }
    for (int j = 0; j < pluginInputs; ++j) {
      const double* ring = ringSamples.data() + j * ringCapacity;
      const double from = ring[read % ringCapacity], to = ring[(read + 1) % ringCapacity];
      output[j * int64_t(frames) + i] = runs ? from + (to - from) * readFraction : 0;
    }
    if (!runs) continue;
    const double position = readFraction + step;
    read += int64_t(position);
    readFraction = position - std::floor(position);
  }
  ringRead.store(read, std::memory_order_release);
}

}  // namespace iplug
