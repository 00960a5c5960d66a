#include "plugin/PreviewSound.h"

#include <algorithm>
#include <cmath>

namespace zarvine {

namespace {
constexpr double kLevel = 0.7;
constexpr double kSameSound = 4;  // frames; a frame farther away was set for a new start
}  // namespace

void PreviewSound::Render(double* left, double* right, int frames, double outputRate) {
  if (currentFrame < 0) return;
  const int available = samples && channels > 0 ? int(samples->size()) / channels : 0;
  const int end = endFrame >= 1 && endFrame <= available ? endFrame : available;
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
