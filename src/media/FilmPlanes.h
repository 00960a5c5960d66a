#pragma once

#include "framework/media/Mp4Encoder.h"
#include "media/VideoMedia.h"

namespace ZarvineVideoMedia {

// Paints a picture of exactly the planes' size, which is even.
void PaintPlanes(const Frame& picture, const iplug::Mp4Encoder::Planes& planes);

}  // namespace ZarvineVideoMedia
