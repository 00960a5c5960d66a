#include "plugin/PreviewSound.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace zarvine {

namespace {
constexpr double kLevel = 0.7;
constexpr double kSameSound = 4;  // frames; a frame farther away was set for a new start
}  // namespace

PreviewSound::Samples PreviewSound::Start(Samples sound, int soundChannels, double rate,
                                          double from, double to) {
  Stop();
  const int frames = soundChannels > 0 ? int(sound->size()) / soundChannels : 0;
  if (frames == 0) return sound;
  const auto frameAt = [=](double place) { return int(frames * std::clamp(place, 0.0, 1.0)); };
  const int start = std::min(frameAt(std::min(from, to)), frames - 1);
  channels = soundChannels;
  sampleRate = rate;
  endFrame = std::max(frameAt(std::max(from, to)), start + 1);
  position = start;
  currentFrame = blockStartFrame = start;
  std::swap(samples, sound);
  return sound;
}

void PreviewSound::Move(double from, double to, bool restart) {
  if (currentFrame < 0 || !samples || channels < 1) return;
  const int frames = int(samples->size()) / channels;
  const int start = std::clamp(int(frames * from), 0, frames - 1);
  endFrame = std::clamp(int(frames * to), start + 1, frames);
  if (restart) currentFrame = start;
}

void PreviewSound::Render(double* left, double* right, int frames, double outputRate) {
  if (currentFrame < 0) return;
  const int available = samples && channels > 0 ? int(samples->size()) / channels : 0;
  const int wanted = endFrame;
  const int end = wanted >= 1 && wanted <= available ? wanted : available;
  if (position < 0 || std::abs(position - currentFrame) > kSameSound) position = currentFrame;
  if (position >= end) return Stop();

  const double step = sampleRate > 0 && outputRate > 0 ? sampleRate / outputRate : 1;
  blockStartFrame = int(position);
  for (int i = 0; i < frames; ++i, position += step) {
    if (position >= end) return Stop();
    const int at = int(position), next = std::min(at + 1, available - 1);
    const auto read = [&](int channel) {
      const double a = (*samples)[size_t(at * channels + channel)];
      const double b = (*samples)[size_t(next * channels + channel)];
      return kLevel * (a + (b - a) * (position - at));
    };
    if (left) left[i] += read(0);
    if (right) right[i] += read(channels > 1 ? 1 : 0);
  }
  if (position >= end) return Stop();
  currentFrame = int(position);
}

}  // namespace zarvine
