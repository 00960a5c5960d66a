/*
 * A tab for oscillators whose media name a video file; a press shows that oscillator's media in
 * the video overlay.
 */
#include "ui/oscillator/VideoWaveformTab.h"

#include "media/MediaPaths.h"
#include "media/OscillatorMedia.h"
#include "ui/overlays/VideoSampleOverlay.h"
#include "ui/shell/Editor.h"

namespace zarvine {

bool VideoWaveformTab::Belongs(const OscillatorMedia& media) const {
  return !media.videoPath.empty() && IsVideoFileName(media.videoPath);
}

void VideoWaveformTab::OnMouseDown(float, float, const IMouseMod&) {
  EditorOf(*this).Find<VideoSampleOverlay>()->ShowOscillatorMedia(mOscillator);
}

}  // namespace zarvine
