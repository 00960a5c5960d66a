/*
 * Renders the energy of a picture into a video frame and keeps the results for later callers. A
 * request first looks for a frame under a key made of the path and the settings, and runs an
 * engine of its own only when there is none. The cache is shared by all threads behind a mutex,
 * while rendering happens outside it.
 */
#include "imagesample/ImageFrameCache.h"

#include <algorithm>
#include <cstring>
#include <mutex>
#include <sstream>
#include <unordered_map>

#include "imagesample/ImageToSampleEngine.h"
#include "media/MediaPaths.h"

namespace zarvine {

namespace {

constexpr int kWidth = 640, kHeight = 360;

using SharedFrame = std::shared_ptr<const ZarvineVideoMedia::Frame>;

class ImageFrameCache {
 public:
  SharedFrame Find(const std::string& key) {
    const std::lock_guard lock(mMutex);
    const auto found = mEntries.find(key);
    if (found == mEntries.end()) return nullptr;
    // A running count instead of a clock: the entry with the smallest number is the one unused for
    // longest.
    found->second.lastUse = ++mUses;
    return found->second.frame;
  }

  void Keep(const std::string& key, SharedFrame frame) {
    const std::lock_guard lock(mMutex);
    // Replacing a known key adds no entry, so nothing has to go. The search looks at all entries,
    // at most 64. An evicted frame lives on for those who still hold it.
    if (mEntries.size() >= kCapacity && !mEntries.contains(key)) {
      mEntries.erase(std::min_element(
          mEntries.begin(), mEntries.end(),
          [](const auto& a, const auto& b) { return a.second.lastUse < b.second.lastUse; }));
    }
    mEntries[key] = {std::move(frame), ++mUses};
  }

 private:
  static constexpr size_t kCapacity = 64;
  struct Entry {
    SharedFrame frame;
    uint64_t lastUse = 0;
  };
  std::mutex mMutex;  // never held while a picture is rendered
  std::unordered_map<std::string, Entry> mEntries;
  uint64_t mUses = 0;
};

ImageFrameCache& Cache() {
  static ImageFrameCache& cache = *new ImageFrameCache;  // threads that use it may outlive it
  return cache;
}

SharedFrame Render(const std::string& path, const ImageSampleSettings& settings,
                   const std::atomic<bool>* stop) {
  ImageToSampleEngine engine;
  std::vector<uint32_t> picture;
  engine.SetImage(LoadPicture(path, settings.averages, stop));
  engine.Orient(settings.orientation);
  if (!engine.BeginPreview(settings, kWidth, kHeight)) return {};
  // Works in slices until the engine has no more to do; the empty body is intended.
  while (engine.StepPreview(12, picture) == ImageToSampleEngine::Progress::Working) {
  }
  auto frame = std::make_shared<ZarvineVideoMedia::Frame>();
  frame->width = kWidth;
  frame->height = kHeight;
  frame->pixels.resize(picture.size() * sizeof(uint32_t));
  std::memcpy(frame->pixels.data(), picture.data(), frame->pixels.size());
  return frame->IsValid() ? frame : nullptr;
}

}  // namespace

SharedFrame RenderImageOscillatorFrame(const std::string& picture,
                                       const ImageSampleSettings& settings,
                                       const std::atomic<bool>* stop) {
  if (!IsImageFile(picture)) return {};
  std::ostringstream key;  // what changes the energy
  // The separators keep neighbouring values apart: 1 and 12 would otherwise read like 11 and 2.
  key << picture << '|' << settings.mode << '|' << settings.exposureEv << '|' << settings.contrast
      << '|' << settings.hueShift << '|' << settings.depth << '|' << settings.negativeGamma << '|'
      << settings.orientation << '|' << settings.averages;
  if (SharedFrame known = Cache().Find(key.str())) return known;
  // Two threads that miss the same key at once both render, and the later result replaces the
  // earlier. A failure isn't kept, so the next request tries again.
  SharedFrame frame = Render(picture, settings, stop);
  if (frame) Cache().Keep(key.str(), frame);
  return frame;
}

}  // namespace zarvine
