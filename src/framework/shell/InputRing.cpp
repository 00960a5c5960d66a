#include "framework/shell/InputRing.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>

#include "framework/core/Clock.h"

namespace iplug {

namespace {
constexpr int kSmallestRing = 8192;                // frames
constexpr double kPull = 0.01, kMostPull = 0.002;  // of the speed
constexpr double kMostSpare = 0.05;                // seconds

// What each frame around a place between two of them adds to the sound there. A straight line from
// one to the next would take 2 dB at 10 kHz in the middle and nothing at its ends: treble would
// flutter, as the place moves on with the clocks.
constexpr int kReach = 8, kAround = 2 * kReach;  // frames
constexpr int kPlaces = 256;
using Weights = std::array<double, kAround>;

const std::array<Weights, kPlaces + 1>& WeightsAtPlaces() {
  static const auto all = [] {
    const auto sinc = [](double x) {
      const double angle = std::numbers::pi * x;
      return x == 0 ? 1 : std::sin(angle) / angle;
    };
    std::array<Weights, kPlaces + 1> made;
    for (int place = 0; place <= kPlaces; ++place) {
      Weights& weights = made[size_t(place)];
      double sum = 0;
      for (int i = 0; i < kAround; ++i) {
        const double distance = i + 1 - kReach - double(place) / kPlaces;
        sum += weights[size_t(i)] = sinc(distance) * sinc(distance / kReach);
      }
      for (double& weight : weights) weight /= sum;
    }
    return made;
  }();
  return all;
}

Weights WeightsAt(double fraction) {
  const double place = fraction * kPlaces, part = place - std::floor(place);
  const Weights* const below = &WeightsAtPlaces()[size_t(place)];
  Weights weights;
  for (size_t i = 0; i < kAround; ++i) {
    weights[i] = below[0][i] + (below[1][i] - below[0][i]) * part;
  }
  return weights;
}
}  // namespace

InputRing::InputRing(int pluginInputs, int streamChannels, int sampleRate, SampleFormat format)
    : pluginInputs(pluginInputs),
      ringChannels(streamChannels),
      ringCapacity(std::max(kSmallestRing, 2 * sampleRate)),  // two seconds
      inputSampleRate(sampleRate),
      inputFormat(format),
      ringSamples(size_t(pluginInputs) * size_t(ringCapacity)) {
  WeightsAtPlaces();  // made here, not on the audio thread
}

void InputRing::Write(const void* samples, int frames, double age) {
  if (!samples) return;
  startTime = 1e-9 * double(Now()) - age - double(ringWrite) / inputSampleRate;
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

void InputRing::Read(double* output, int frames, double streamSampleRate) {
  const double ratio = streamSampleRate > 0 ? inputSampleRate / streamSampleRate : 1;
  const int64_t write = ringWrite.load(std::memory_order_acquire);
  int64_t read = ringRead.load(std::memory_order_relaxed);

  // Even when the next write comes right after this block, and the input's clock is the slower one.
  const double atOnce = 1.1 * (frames * ratio + writtenFrames);
  const double wanted =
      std::min(atOnce + spareSeconds * inputSampleRate + kAround, double(ringCapacity / 2));
  const bool isLate = double(write - read) > 4 * wanted;
  if (isLate || (!runs && double(write - read) >= wanted)) {
    read = write - int64_t(wanted);
    Begin(wanted);
  }
  waiting += (double(write - read) - waiting) * std::min(1.0, frames * ratio / inputSampleRate);
  const double step = ratio * (1 + Pull(wanted));

  for (int i = 0; i < frames; ++i) {
    runs = runs && write - read >= kAround;
    if (!runs) {
      for (int j = 0; j < pluginInputs; ++j) output[j * int64_t(frames) + i] = 0;
      silentSeconds += 1 / streamSampleRate;
      continue;
    }
    const Weights weights = WeightsAt(readFraction);
    for (int j = 0; j < pluginInputs; ++j) {
      const double* ring = ringSamples.data() + j * ringCapacity;
      double sample = 0;
      for (int64_t k = 0, at = read % ringCapacity; k < kAround; ++k) {
        sample += ring[at] * weights[size_t(k)];
        if (++at == ringCapacity) at = 0;
      }
      output[j * int64_t(frames) + i] = sample;
    }
    const double position = readFraction + step;
    read += int64_t(position);
    readFraction = position - std::floor(position);
  }
  ringRead.store(read, std::memory_order_release);
}

double InputRing::Age() const {
  return 1e-9 * double(Now()) - startTime - double(ringRead) / inputSampleRate;
}

// After a gap, or old frames that were skipped.
void InputRing::Begin(double wanted) {
  // While a device pauses, no spare lasts.
  const bool wasLateWriter =
      silentSeconds > 0 && silentSeconds < wanted / inputSampleRate + kMostSpare;
  if (wasLateWriter) spareSeconds = std::min(2 * spareSeconds, kMostSpare);
  silentSeconds = 0;
  readFraction = 0;
  waiting = wanted;
  runs = true;
}

// The input's clock runs a little faster or slower than the output's, so what waits would run dry
// or pile up, with a gap each time. It is read that much faster or slower instead, by some cents at
// the start and a fraction of one later.
double InputRing::Pull(double wanted) const {
  return std::clamp(kPull * (waiting / wanted - 1), -kMostPull, kMostPull);
}

}  // namespace iplug
