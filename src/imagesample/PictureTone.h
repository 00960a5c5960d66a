#pragma once

#include "framework/media/PictureDecoder.h"
#include "media/ImageSampleSettings.h"

namespace zarvine {

// From the colours of a picture to how much of each place is foreground.

struct ToneColour {
  float red = 0, green = 0, blue = 0;  // 0..1
};

// A share of the way from one value to another. std::lerp is exact at both ends and 5 times slower.
inline float Between(float from, float to, float share) { return from + (to - from) * share; }

// What contrasts above 1 add to the noise floors of all curves.
float ContrastExcess(float contrast);

// Between the centres of the pixels; places outside count as the border.
ToneColour SampleImageBilinear(const iplug::Picture& picture, float x, float y);

// What the settings do to each colour.
struct ColourChange {
  float gain = 1, contrast = 1;
  float hueTurns = 0;  // whole turns
};

ToneColour AdjustColor(const ColourChange& change, ToneColour colour);

// The middle of what corners and borders show, without more contrast.
ToneColour EstimateBackgroundColor(const iplug::Picture& picture, const ColourChange& change);

// Colours close to the background become the background.
ToneColour ToneWithBackground(const ColourChange& change, ToneColour background, ToneColour pixel);

// Filled mode: how much of the pixel is foreground. Edge mode: its brightness, where it is.
float ForegroundValue(int mode, ToneColour pixel, ToneColour background, float contrast);

}  // namespace zarvine
