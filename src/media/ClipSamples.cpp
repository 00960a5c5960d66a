#include "media/ClipSamples.h"

#include <algorithm>
#include <cmath>

#include "framework/media/WavFile.h"

namespace zarvine {

std::shared_ptr<const ClipSample> ClipSamples::Get(const std::string& path) {
  if (path.empty()) return nullptr;
  {
    std::lock_guard lock(mMutex);
    const auto known = mSamples.find(path);
    if (known != mSamples.end()) return known->second;
  }
  auto sample = LoadClipSample(path);
  std::lock_guard lock(mMutex);
  return mSamples.try_emplace(path, std::move(sample)).first->second;
}

void ClipSamples::Clear() {
  std::lock_guard lock(mMutex);
  mSamples.clear();
}

std::shared_ptr<const ClipSample> LoadClipSample(const std::string& path) {
  iplug::WavReader file(path);
  if (!file.Ok() || file.Frames() == 0) return nullptr;
  auto sample = std::make_shared<ClipSample>();
  sample->sampleRate = file.Rate();
  const size_t channels = size_t(file.Channels());
  constexpr size_t kAtOnce = 65536;  // frames
  std::vector<float> part(kAtOnce * channels);
  sample->left.reserve(size_t(file.Frames()));
  if (channels > 1) sample->right.reserve(size_t(file.Frames()));
  const auto take = [&](std::vector<float>& channel, size_t index, size_t frames) {
    for (size_t i = 0; i < frames; ++i) {
      const float value = part[i * channels + index];
      channel.push_back(std::isfinite(value) ? value : 0);
    }
  };
  for (size_t frames; (frames = size_t(file.ReadFloat(part.data(), kAtOnce))) > 0;) {
    take(sample->left, 0, frames);
    if (channels > 1) take(sample->right, 1, frames);
  }
  return sample->left.empty() ? nullptr : sample;
}

}  // namespace zarvine
