/*
 * Keeps decoded clips in two maps, one by the path a clip has and one by a key of the file behind
 * it, so that several paths to one unchanged file share a sample. Get answers from the first map
 * and otherwise goes on to ReadAgain, which finds the file and decodes it if its key has no sample
 * yet. Exchange builds both maps anew for a whole list, decodes what is new on several threads and
 * swaps the results in. The mutex guards the maps and the set of missing paths, and is free during
 * decoding.
 */
#include "media/ClipSamples.h"

#include <sys/stat.h>

#include "media/AudioFileDecoder.h"
#include "media/MediaSearch.h"
#include "media/TileWorkerPool.h"
#include "media/WaveformPeaks.h"
#include "plugin/Zarvine.h"

namespace zarvine {

namespace {

// The same for every path that leads to a file, another one once it has changed. The path itself
// when it leads nowhere.
std::string FileKey(const std::string& path) {
  struct stat file {};
  if (stat(path.c_str(), &file) != 0) return path;
  // Numbers joined by spaces, so a result equal to the path tells the callers that stat failed.
  std::string key;
  for (const long long part :
       {static_cast<long long>(file.st_dev), static_cast<long long>(file.st_ino),
        static_cast<long long>(file.st_size), static_cast<long long>(file.st_mtim.tv_sec),
        static_cast<long long>(file.st_mtim.tv_nsec)}) {
    key += std::to_string(part) + " ";
  }
  return key;
}

// The first two channels. Null when the file can't be read; `error` then says why.
std::shared_ptr<const ClipSample> LoadClipSample(const std::string& path, size_t mostSamples,
                                                 std::string& error) {
  DecodedAudio audio;
  if (!DecodeAudioFile(path, audio, &error, nullptr, Channels::kAll, mostSamples)) return nullptr;
  auto sample = std::make_shared<ClipSample>();
  sample->sampleRate = audio.sampleRate;
  const size_t channels = size_t(audio.channels), frames = size_t(audio.Frames());
  // A single channel is moved over whole and leaves `right` empty. Otherwise the channels are
  // interleaved: with 6 of them, frame 2 has its left value at 12 and its right one at 13.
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

}  // namespace

std::shared_ptr<const ClipSample> ClipSamples::Get(const std::string& path) {
  if (path.empty()) return nullptr;
  {
    std::lock_guard lock(mMutex);
    const auto known = mSamples.find(path);
    if (known != mSamples.end()) return known->second;
  }
  return ReadAgain(path);
}

std::shared_ptr<const ClipSample> ClipSamples::ReadAgain(const std::string& path) {
  const std::string file = FindMediaFile(path, mFolders), key = FileKey(file);
  {
    std::lock_guard lock(mMutex);
    const auto known = mFiles.find(key);
    // A null here is an earlier failure and is tried again, while Get returns the null it
    // remembers.
    if (known != mFiles.end() && known->second) return mSamples[path] = known->second;
  }
  std::string error;
  auto sample = LoadClipSample(file, MostSamplesInMemory(), error);
  std::lock_guard lock(mMutex);
  if (key == file) {
    mMissing.insert(path);
  } else {
    mMissing.erase(path);
  }
  // Another thread may have decoded the same file while the lock was free. The sample that came
  // first stays, so that all paths of the file share it.
  auto& kept = mFiles[key];
  if (!kept) kept = std::move(sample);
  return mSamples[path] = kept;
}

// True for a remembered failure too, since a null sample is an entry like others.
bool ClipSamples::Knows(const std::string& path) {
  std::lock_guard lock(mMutex);
  return mSamples.contains(path);
}

bool ClipSamples::HasNoFile(const std::string& path) {
  std::lock_guard lock(mMutex);
  return mMissing.contains(path);
}

void ClipSamples::Exchange(const std::vector<std::string>& paths, MediaSearch& search) {
  struct NewFile {
    std::string path, error;
    // Points into `files`. An unordered_map keeps its elements in place when it grows, so later
    // insertions don't harm it.
    std::shared_ptr<const ClipSample>* sample;
  };
  std::unordered_map<std::string, std::string> keys;  // of the paths
  std::unordered_set<std::string> missing;
  std::vector<NewFile> unread;
  Samples samples, files;
  for (const std::string& path : paths) {
    if (path.empty() || keys.contains(path)) continue;
    const std::string file = search.Find(path).path, key = FileKey(file);
    keys[path] = key;
    if (key == file) missing.insert(path);
    // A second path to the same file finds the entry and is not queued again.
    const auto [place, isNew] = files.try_emplace(key);
    if (!isNew) continue;
    std::lock_guard lock(mMutex);
    if (const auto known = mFiles.find(key); known != mFiles.end()) place->second = known->second;
    if (!place->second) unread.push_back({file, "", &place->second});
  }

  // They share the memory that one may take. One that is too long for its share comes alone.
  const int threads = std::max(std::min(UsualTileThreads(), int(unread.size())), 1);
  // At least one thread is counted even when nothing is unread, which keeps this from dividing by
  // zero.
  const size_t share = MostSamplesInMemory() / size_t(threads);
  iplug::igraphics::PaintThreads(threads).Run(int(unread.size()), [&](int i) {
    NewFile& file = unread[size_t(i)];
    *file.sample = LoadClipSample(file.path, share, file.error);
  });
  // One after another on this thread, so that each may use the full limit.
  for (NewFile& file : unread) {
    if (file.error != kTooLongForMemory) continue;
    *file.sample = LoadClipSample(file.path, MostSamplesInMemory(), file.error);
    if (file.error == kTooLongForMemory) search.Refuse(file.path, file.error);
  }

  for (const auto& [path, key] : keys) samples[path] = files[key];
  // Declared after the local maps, so it is unlocked before they are destroyed: the old samples
  // are released outside the lock.
  std::lock_guard lock(mMutex);
  mSamples.swap(samples);
  mFiles.swap(files);
  mMissing.swap(missing);
}

std::shared_ptr<const ClipSample> Zarvine::GetClipSample(const std::string& path) {
  return clipSamples.Get(path);
}

}  // namespace zarvine
