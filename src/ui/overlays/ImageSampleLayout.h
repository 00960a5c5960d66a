#pragma once

#include <array>

#include "imagesample/ImageSampleWork.h"
#include "ui/kit/Toolkit.h"

namespace zarvine {

// The largest rectangle of this shape (width / height) inside another, centred.
IRECT FitRectToAspect(const IRECT& r, float aspect);

// Where everything of the image-to-sample overlay lies, for drawing and for the pointer. On the
// spectrum's axis 0 is the bottom of the image area and 1 its top.
struct ImageSampleLayout {
  ImageSampleLayout(const IRECT& bounds, const ImageSampleWork& work);

  static constexpr int kSliders = 4, kBottomButtons = 7;
  static constexpr float kShort = 400;  // what is less high has closer rows
  enum Switch { kFilled, kImprint, kNegative, kCustomKey, kSwitches };

  bool compact;  // narrow windows have smaller buttons
  bool crops;    // the picture slides behind the range, instead of fitting into it
  IRECT title, resolution, duration;
  IRECT imageBase, image;  // the frame; the part of it that the picture's shape fills
  IRECT picture;           // where the picture lies, perhaps beyond the image area
  IRECT zoomBox, rangeBar, slideHandle;
  std::array<IRECT, kSwitches> switches;
  IRECT keys, waveform, status;
  std::array<IRECT, kSliders> sliders;
  std::array<IRECT, kBottomButtons> buttons;

  float low, high;  // the range on the axis
  float zoom, leastCrop, mostCrop, crop;

  float YOf(float position) const { return image.B - position * image.Height(); }
  IRECT Band() const { return {image.L, YOf(high), image.R, YOf(low)}; }
  bool Slides() const { return crops && mostCrop - leastCrop > 0.0001f; }
  IRECT ZoomOut() const { return {zoomBox.L, zoomBox.T, zoomBox.L + 27, zoomBox.B}; }
  IRECT ZoomIn() const { return {zoomBox.R - 27, zoomBox.T, zoomBox.R, zoomBox.B}; }
  // The keys of one octave, by pitch class.
  IRECT Key(int pitchClass) const;
  static bool IsBlackKey(int pitchClass) { return 0b010101001010 >> pitchClass & 1; }

 private:
  void PlacePicture(const ImageSampleWork& work);
};

}  // namespace zarvine
