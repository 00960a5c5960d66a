#include "media/ClipSamples.h"

#include "media/AudioFileDecoder.h"
#include "media/MediaPaths.h"
#include "media/WaveformPeaks.h"
#include "plugin/Zarvine.h"

namespace zarvine {

std::shared_ptr<const ClipSample> ClipSamples::Get(const std::string& path) {
  if (path.empty()) return nullptr;
  {
    std::lock_guard lock(mMutex);
    const auto known = mSamples.find(path);
    if (known != mSamples.end()) return known->second;
  }
  auto sample = LoadClipSample(FindMediaFile(path, mFolders));
  std::lock_guard lock(mMutex);
  return mSamples.try_emplace(path, std::move(sample)).first->second;
}

bool ClipSamples::Knows(const std::string& path) {
  std::lock_guard lock(mMutex);
  return mSamples.contains(path);
}

void ClipSamples::Clear() {
  std::lock_guard lock(mMutex);
  mSamples.clear();
}

std::shared_ptr<const ClipSample> Zarvine::GetClipSample(const std::string& path) {
  return clipSamples.Get(path);
}

std::shared_ptr<const ClipSample> LoadClipSample(const std::string& path) {
  DecodedAudio audio;
  if (!DecodeAudioFile(path, audio)) return nullptr;
  auto sample = std::make_shared<ClipSample>();
  sample->sampleRate = audio.sampleRate;
  const size_t channels = size_t(audio.channels), frames = size_t(audio.Frames());
  if (channels == 1) {
    sample->left = std::move(audio.samples);
  } else {
    sample->left.resize(frames);
    sample->right.resize(frames);
    for (size_t i = 0; i < frames; ++i) {
      sample->left[i] = audio.samples[i * channels];
      sample->right[i] = audio.samples[i * channels + 1];
    }
  }
  sample->peaks = std::make_shared<const WaveformPeaks>(sample->left);
  return sample;
}

}  // namespace zarvine
