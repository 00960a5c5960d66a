#pragma once

#include <atomic>
#include <memory>
#include <string>

#include "media/ImageSampleSettings.h"
#include "media/VideoMedia.h"

namespace zarvine {

// The energy of a picture that became a sound, 640 x 360, as the video synth shows it. The last 64
// are kept for all who ask; null when the picture can't be read. Any thread but the audio thread;
// it takes as long as reading the picture does, and ends as soon as that once `stop` is true.
std::shared_ptr<const ZarvineVideoMedia::Frame> RenderImageOscillatorFrame(
    const std::string& picture, const ImageSampleSettings& settings,
    const std::atomic<bool>* stop = nullptr);

}  // namespace zarvine
