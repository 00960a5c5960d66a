// Pictures that samples were made from.
#include <filesystem>

#include "framework/os/Files.h"
#include "media/LinkFiles.h"
#include "media/MediaPaths.h"
#include "media/OscillatorMedia.h"
#include "media/SampleFolders.h"
#include "plugin/Zarvine.h"

namespace zarvine {

namespace fs = std::filesystem;

namespace {

// The picture's place in `folder`, where it is copied unless it lies there already; "" on failure.
std::string KeepImage(const std::string& path, const std::string& folder) {
  std::error_code error;
  fs::create_directories(folder, error);
  if (error) return "";
  const fs::path image(path);
  if (fs::weakly_canonical(image.parent_path(), error) == fs::weakly_canonical(folder, error)) {
    return path;
  }
  const std::string copy = UnusedPath(folder, image.stem(), image.extension());
  return iplug::CopyReplacing(path, copy) ? copy : "";
}

}  // namespace

bool Zarvine::WriteImageLink(int oscillator, const std::string& path,
                             const ImageSampleSettings* settings) {
  if (!IsOscillator(oscillator)) return false;
  std::string image = NormalizeDroppedPath(path);
  if (!iplug::IsFile(image) || !IsImageFile(image)) return false;
  image = KeepImage(image, sampleFolders.importedSamples + "/Images");
  if (image.empty()) return false;
  OscillatorMediaSlot& slot = media[size_t(oscillator)];
  slot.Update([&](OscillatorMedia& changed) {
    changed.imagePath = image;
    changed.imageSettings.reset();
    if (settings) changed.imageSettings = *settings;
  });
  const std::string sample = slot.Get()->samplePath;
  if (!sample.empty()) zarvine::WriteImageLink(sample, image, settings);
  requests.Ask(kRedrawAll);
  return true;
}

void Zarvine::ClearOscillatorImage(int oscillator) {
  if (!IsOscillator(oscillator)) return;
  media[size_t(oscillator)].Update([](OscillatorMedia& changed) {
    changed.imagePath.clear();
    changed.imageSettings.reset();
  });
  requests.clearedOscillators |= 1u << oscillator;
}

}  // namespace zarvine
