// Sounds to listen to before an oscillator gets them.
#include "plugin/PreviewSound.h"
#include "plugin/Zarvine.h"

namespace zarvine {

void Zarvine::StartPreviewPlayback(std::vector<float> samples, int channels, double rate,
                                   double from, double to) {
  auto sound = std::make_unique<const std::vector<float>>(std::move(samples));
  std::lock_guard lock(engineMutex);
  sound = preview.Start(std::move(sound), channels, rate, from, to);
}

void Zarvine::StopPreviewPlayback() {
  std::lock_guard lock(engineMutex);
  preview.Stop();
}

}  // namespace zarvine
