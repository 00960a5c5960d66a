// Videos that samples were made from.
#include <algorithm>

#include "framework/os/Files.h"
#include "media/LinkFiles.h"
#include "media/MediaPaths.h"
#include "media/OscillatorMedia.h"
#include "plugin/Zarvine.h"

namespace zarvine {

bool Zarvine::SetOscillatorVideo(int oscillator, const std::string& path, double start,
                                 double end) {
  if (!IsOscillator(oscillator)) return false;
  VideoSource video{NormalizeDroppedPath(path), std::clamp(start, 0.0, 1.0),
                    std::clamp(end, 0.0, 1.0)};
  if (!IsVideoFileName(video.path) || !iplug::IsFile(video.path)) return false;
  if (video.start >= video.end) video.end = 1;
  OscillatorMediaSlot& slot = media[size_t(oscillator)];
  slot.Update([&](OscillatorMedia& changed) {
    changed.videoPath = video.path;
    changed.videoTrimStart = video.start;
    changed.videoTrimEnd = video.end;
  });
  // Without the link the video belongs to the sample only as long as it is loaded.
  const std::string sample = slot.Get()->samplePath;
  if (!sample.empty()) WriteVideoLink(sample, video);
  ShowOscillatorVideo(oscillator);
  requests.Ask(kRedrawAll);
  return true;
}

bool Zarvine::OscillatorHasVideo(int oscillator) const {
  return IsOscillator(oscillator) && IsVideoFileName(media[size_t(oscillator)].Get()->videoPath);
}

void Zarvine::ShowOscillatorVideo(int oscillator) {
  if (!IsOscillator(oscillator)) return;
  const std::string image = media[size_t(oscillator)].Get()->imagePath;
  if (OscillatorHasVideo(oscillator) || (!image.empty() && IsImageFile(image))) {
    requests.pendingVideoOscillator = oscillator;
  }
}

}  // namespace zarvine
