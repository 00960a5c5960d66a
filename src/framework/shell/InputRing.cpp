#include "framework/shell/InputRing.h"

#include <algorithm>
#include <cmath>

namespace iplug {

namespace {
constexpr int kSmallestRing = 8192;  // frames
}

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
  ringWrite.store(write + taken, std::memory_order_release);
}

void InputRing::Read(double* output, int frames, double streamSampleRate) {
  const double ratio = streamSampleRate > 0 ? inputSampleRate / streamSampleRate : 1;
  const int64_t write = ringWrite.load(std::memory_order_acquire);
  int64_t read = ringRead.load(std::memory_order_relaxed);

  // What is kept waiting is heard late: beyond four times the lead that a block needs, skip.
  const int64_t lead =
      std::max<int64_t>(2, std::min<int64_t>(int64_t(2 * frames * ratio) + 2, ringCapacity / 2));
  if (write - read > 4 * lead) {
    read = write - lead;
    readFraction = 0;
  }

  for (int i = 0; i < frames; ++i) {
    const bool hasBoth = write - read > 1;  // the frames on either side of the position
    for (int j = 0; j < pluginInputs; ++j) {
      const double* ring = ringSamples.data() + j * ringCapacity;
      double value = 0;
      if (hasBoth) {
        const double from = ring[read % ringCapacity], to = ring[(read + 1) % ringCapacity];
        value = from + (to - from) * readFraction;
      }
      output[j * int64_t(frames) + i] = value;
    }
    if (!hasBoth) continue;
    const double position = readFraction + ratio;
    read += int64_t(position);
    readFraction = position - std::floor(position);
  }
  ringRead.store(read, std::memory_order_release);
}

}  // namespace iplug
