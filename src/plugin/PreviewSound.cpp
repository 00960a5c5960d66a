#include "plugin/PreviewSound.h"

#include <algorithm>
#include <array>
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
  std::array<double, 256> sound[2];
  for (int done = 0; done < frames;) {
    int count = std::min(frames - done, int(sound[0].size()));
    const int read = Read(sound[0].data(), sound[1].data(), count, outputRate);
    if (read > 0) {
      count = read;
    } else if (std::exchange(mSounds, false) || mCut.IsHeard()) {
      for (auto& channel : sound) std::fill_n(channel.data(), count, 0.0);
    } else {
      return;
    }
    mCut.Process(sound[0].data(), sound[1].data(), count);
    for (int i = 0; i < count; ++i) {
      if (left) left[done + i] += sound[0][size_t(i)];
      if (right) right[done + i] += sound[1][size_t(i)];
    }
    done += count;
  }
}

// Up to the sound's end; 0 when none plays. Where it breaks off or goes on elsewhere, the cut is
// hidden.
int PreviewSound::Read(double* left, double* right, int frames, double outputRate) {
  const int available = samples && channels > 0 ? int(samples->size()) / channels : 0;
  const int wanted = endFrame;
  const int end = wanted >= 1 && wanted <= available ? wanted : available;
  const bool jumps = position < 0 || std::abs(position - currentFrame) > kSameSound;
  if (currentFrame >= 0 && jumps) position = currentFrame;
  if (currentFrame < 0 || position >= end) {
    if (currentFrame >= 0) Stop();
    if (mSounds) mCut.BeginAt(outputRate);
    return 0;
  }
  if (jumps) mCut.BeginAt(outputRate);
  mSounds = true;

  const double step = sampleRate > 0 && outputRate > 0 ? sampleRate / outputRate : 1;
  blockStartFrame = int(position);
  int count = 0;
  for (; count < frames && position < end; ++count, position += step) {
    const int at = int(position), next = std::min(at + 1, available - 1);
    const auto read = [&](int channel) {
      const double a = (*samples)[size_t(at * channels + channel)];
      const double b = (*samples)[size_t(next * channels + channel)];
      return kLevel * (a + (b - a) * (position - at));
    };
    left[count] = read(0);
    right[count] = read(channels > 1 ? 1 : 0);
  }
  if (position >= end) {
    Stop();
  } else {
    currentFrame = int(position);
  }
  return count;
}

}  // namespace zarvine
