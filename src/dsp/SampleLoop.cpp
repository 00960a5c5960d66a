#include "dsp/SampleLoop.h"

#include <algorithm>
#include <cmath>

#include "dsp/OscillatorState.h"

namespace zarvine {

namespace {

constexpr int kSearchedFrames = 8192;

// Where the wave passes zero between `frame` and the next one.
double CrossingAt(const SampleBuffer& sample, int frame) {
  const double a = sample.data[frame], b = sample.data[size_t(frame) + 1];
  return frame + (b - a < 1e-9 ? 0 : std::clamp(-a / (b - a), 0.0, 1.0));
}

// The rising zero crossing nearest to x and not before frame `minimum`, or x when there is none
// near by.
double FindZeroCrossing(const SampleBuffer& sample, const SampleWarp& warp, double x, int minimum) {
  const int last = sample.Frames() - 1;
  const int from =
      std::clamp(int(warp.ToSample(std::clamp(x, 0.0, 1.0)) * last), std::min(minimum, last), last);
  const std::vector<int>& crossings = sample.risingCrossings;
  const auto next = std::lower_bound(crossings.begin(), crossings.end(), from);
  const int reach = std::min(sample.Frames(), kSearchedFrames);
  int frame = -1, distance = reach;
  if (next != crossings.end() && *next - from < distance) {
    frame = *next;
    distance = frame - from;
  }
  if (next != crossings.begin()) {
    const int before = next[-1];
    if (before >= minimum && from - before - 1 < distance) frame = before;
  }
  if (frame < 0) return x;
  return warp.ToWave(std::clamp(CrossingAt(sample, frame) / last, 0.0, 1.0));
}

}  // namespace

SampleWarp::SampleWarp(double pulseWidth) : width(std::clamp(pulseWidth, 0.05, 0.95)) {}

double BaseNoteHz(double baseNote) {
  return std::exp2((std::clamp(baseNote, 0.0, 127.0) - 69) / 12) * 440;
}

double ShortestLoop(const SampleBuffer& sample, double baseHz, double rate) {
  if (sample.sampleRate > 0) rate = sample.sampleRate;
  if (!(rate > 0)) rate = 44100;
  const double half = sample.Frames() / 2.0, period = rate / std::max(10.0, baseHz);
  return (period > half ? half : std::max(32.0, period)) / (sample.Frames() - 1);
}

void SnapSampleLoop(const OscillatorState& state, double pulseWidth, double& start, double& end) {
  const SampleBuffer* sample = state.sample.Current();
  if (!state.params.IsOn(kSlotZeroCrossSnap) || !sample || sample->Frames() < 2) return;
  const int last = sample->Frames() - 1;
  const SampleWarp warp(pulseWidth);
  const double shortest =
      ShortestLoop(*sample, BaseNoteHz(state.params[kSlotSampleBaseNote]), state.sampleRate);

  if (start > end) std::swap(start, end);
  start = FindZeroCrossing(*sample, warp, start, 0);
  const double firstEnd = std::clamp(shortest + warp.ToSample(std::clamp(start, 0.0, 1.0)), 0., 1.);
  end = FindZeroCrossing(*sample, warp, std::max(warp.ToWave(firstEnd), end), int(last * firstEnd));
  if (start + shortest > end) {
    end = std::min(start + shortest, 1.0);
    if (end >= 1) start = std::max(0.0, end - shortest);
  }
}

double SnapToZeroCrossing(double pulseWidth, const SampleBuffer& sample, double position) {
  const int last = sample.Frames() - 1;
  if (last < 1) return position;
  const SampleWarp warp(pulseWidth);
  const int at = std::clamp(int(warp.ToSample(std::clamp(position, 0.0, 1.0)) * last), 0, last);
  const std::vector<int>& crossings = sample.risingCrossings;
  if (crossings.empty()) return 2 * at < sample.Frames() ? 0 : 1;
  auto nearest = std::lower_bound(crossings.begin(), crossings.end(), at);
  if (nearest == crossings.end() ||
      (nearest != crossings.begin() && at - nearest[-1] - 1 < *nearest - at)) {
    --nearest;
  }
  const double crossing = CrossingAt(sample, *nearest);
  const double distance = std::abs(crossing - at);
  if (at < distance && at < last - at) return 0;
  if (distance > last - at) return 1;
  return warp.ToWave(std::clamp(crossing / last, 0.0, 1.0));
}

}  // namespace zarvine
