#include "media/ClipSamples.h"

#include <sys/stat.h>

#include "media/AudioFileDecoder.h"
#include "media/MediaSearch.h"
#include "media/WaveformPeaks.h"
#include "plugin/Zarvine.h"

namespace zarvine {

namespace {

// The same for every path that leads to a file, another one once it has changed.
std::string FileKey(const std::string& path) {
  struct stat file {};
  if (stat(path.c_str(), &file) != 0) return path;
  std::string key;
  for (const long long part :
       {static_cast<long long>(file.st_dev), static_cast<long long>(file.st_ino),
        static_cast<long long>(file.st_size), static_cast<long long>(file.st_mtim.tv_sec),
        static_cast<long long>(file.st_mtim.tv_nsec)}) {
    key += std::to_string(part) + " ";
  }
  return key;
}

}  // namespace

std::shared_ptr<const ClipSample> ClipSamples::Get(const std::string& path, MediaSearch* search) {
  if (path.empty()) return nullptr;
  {
    std::lock_guard lock(mMutex);
    const auto known = mSamples.find(path);
    if (known != mSamples.end()) return known->second;
  }
  MediaSearch own(mFolders);
  if (!search) search = &own;
  const std::string file = search->Find(path).path, key = FileKey(file);
  {
    std::lock_guard lock(mMutex);
    const auto known = mFiles.find(key);
    if (known != mFiles.end()) return mSamples.try_emplace(path, known->second).first->second;
  }
  std::string error;
  auto sample = LoadClipSample(file, &error);
  if (error == kTooLongForMemory) search->Refuse(file, error);
  std::lock_guard lock(mMutex);
  sample = mFiles.try_emplace(key, std::move(sample)).first->second;
  return mSamples.try_emplace(path, std::move(sample)).first->second;
}

bool ClipSamples::Knows(const std::string& path) {
  std::lock_guard lock(mMutex);
  return mSamples.contains(path);
}

void ClipSamples::Clear() {
  std::lock_guard lock(mMutex);
  mSamples.clear();
  mFiles.clear();
}

std::shared_ptr<const ClipSample> Zarvine::GetClipSample(const std::string& path) {
  return clipSamples.Get(path);
}

std::shared_ptr<const ClipSample> LoadClipSample(const std::string& path, std::string* error) {
  DecodedAudio audio;
  if (!DecodeAudioFile(path, audio, error)) return nullptr;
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
