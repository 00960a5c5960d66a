#include "ui/oscillator/ImageWaveformTab.h"

#include "media/MediaPaths.h"
#include "media/OscillatorMedia.h"
#include "plugin/Zarvine.h"
#include "ui/shell/Editor.h"

namespace zarvine {

bool ImageWaveformTab::Belongs(const OscillatorMedia& media) const {
  return !media.imagePath.empty() && IsImageFile(media.imagePath);
}

void ImageWaveformTab::OnMouseDown(float, float, const IMouseMod&) {
  const auto media = PluginOf(*this).media[size_t(mOscillator)].Get();
  EditorOf(*this).OpenImageToSample(mOscillator, media->imagePath,
                                    media->imageSettings ? &*media->imageSettings : nullptr);
}

}  // namespace zarvine
