#include "ui/oscillator/ImageWaveformTab.h"

#include "media/MediaPaths.h"
#include "media/OscillatorMedia.h"
#include "ui/shell/Editor.h"

namespace zarvine {

bool ImageWaveformTab::Belongs(const OscillatorMedia& media) const {
  return !media.imagePath.empty() && IsImageFile(media.imagePath);
}

void ImageWaveformTab::OnMouseDown(float, float, const IMouseMod&) {
  EditorOf(*this).SayNotHereYet("Making a sample of a picture");
}

}  // namespace zarvine
