// What the image-to-sample overlay says of its parts. Texts that don't change stand with all
// others.
#include "framework/os/Text.h"
#include "imagesample/SpectrumAxis.h"
#include "ui/overlays/ImageSampleOverlay.h"

namespace zarvine {

// The id is the part's own value on a fixed base, so it doesn't depend on the settings: the
// filled/edge switch has two texts below but one id. Inserting or reordering parts shifts the ids
// of those that follow.
std::optional<int> ImageSampleOverlay::HintIdAt(float x, float y) const {
  constexpr int kFirstHint = 53000;
  return kFirstHint + PartAt(x, y);
}

// Asks PartAt what lies under the pointer, the same test that decides a press, and builds the text
// from the current settings. An empty string means that this method has no text for the place.
std::string ImageSampleOverlay::HintTextAt(float x, float y) const {
  const ImageSampleSettings& settings = mWork.settings;
  const auto number = [](double value, int decimals) {
    return iplug::FormatFixed(value, decimals);
  };
  // FormatFixed brings the minus of a negative value, so just the plus has to be added. Zero
  // counts as positive: 0 gives "+0.00", -1.5 gives "-1.50".
  const auto withSign = [&](double value, int decimals) {
    return (value < 0 ? "" : "+") + number(value, decimals);
  };
  // Mode 1 is filled; whatever else is stored there reads as edge mode.
  const bool isFilled = settings.mode == 1;
  switch (PartAt(x, y)) {
    case kResolution:
      return "Resolution (" + std::to_string(settings.columns) + " x " +
             std::to_string(settings.rows) + "): Choose image analysis grid resolution.";
    case kDuration:
      return "Duration (" + number(settings.durationSeconds, 0) +
             "s): Choose playback and export length in seconds.";
    // This is the middle of the zoom box. PartAt reports its two ends as kZoomOut and kZoomIn,
    // which reach the default below.
    case kZoomBox:
      return "Image Zoom (" + number(settings.imageZoom, 2) +
             "x): Magnifies the source image vertically within active spectrum cutoffs.";
    case kHighHandle:
      return "High Cutoff (" + HighLabel() +
             "): Drag vertically to set the highest pitch or frequency included in the spectrum.";
    case kLowHandle:
      return "Low Cutoff (" + LowLabel() +
             "): Drag vertically to set the lowest pitch or frequency included in the spectrum.";
    case kSlide:
      // PartAt has no part for the handle, which lies within the sliding band, so it takes a
      // second look at the layout to tell them apart.
      if (Layout().slideHandle.Contains(x, y)) return "";
      return "Spectrum Crop: Drag vertically to pan the source image, or use mouse wheel to zoom.";
    case kFilled:
      return isFilled ? "Filled Mode: Solid foreground shapes produce spectrum energy. Click to "
                        "switch to Edge mode."
                      : "Edge Mode: Outlines produce spectrum energy via Sobel edge detection. "
                        "Click to switch to Filled mode.";
    case kImprint:
      return settings.imprint ? "Imprint: Active (full image fitted inside cutoff range). Click to "
                                "crop instead."
                              : "Imprint: Off (cutoff range crops the image). Click to fit full "
                                "image between cutoffs.";
    case kNegative:
      return settings.negativeGamma
                 ? "Negative Gamma: Active (energy inverted). Click to restore standard spectrum "
                   "polarity."
                 : "Negative Gamma: Off. Click to invert spectrum energy so dark areas produce "
                   "sound.";
    case kCustomKey:
      return settings.customKey
                 ? "Pitch Class Filter: Active. Click to bypass chromatic filtering and restore "
                   "continuous log frequencies."
                 : "Pitch Class Filter: Bypassed. Click to enable chromatic note filtering.";
    case kKeys: {
      const int key = HitKey(x, y);
      // PartAt tests the whole keyboard rectangle and HitKey the single keys, so a point on the
      // very edge may belong to no key. A negative key must not reach the shift below.
      if (key < 0) return "";
      std::string name = MidiNoteName(key);
      // Keys 0 to 11 are used as MIDI notes, so the name ends in two characters of octave: "C#-1"
      // becomes "C#".
      name.resize(name.size() - 2);  // its octave, -1
      // The shift binds tighter than the &, so this reads bit number `key`: a mask of 0b101 has
      // keys 0 and 2 on and key 1 off.
      const bool isOn = settings.pitchClassMask >> key & 1;
      return "Pitch Filter (" + name + "): " + (isOn ? "Active" : "Excluded") +
             ". Click to toggle this note across all octaves.";
    }
    case kExposure:
      return "Exposure (" + withSign(settings.exposureEv, 2) +
             " EV): Adjust brightness offset before image edge analysis.";
    case kContrast:
      return "Contrast (" + number(settings.contrast, 2) +
             "x): Adjust image contrast to boost or soften edge definition.";
    case kHue:
      return "Hue (" + withSign(settings.hueShift, 0) +
             " deg): Rotate image hue angle to emphasize specific color bands.";
    case kDepth:
      // One slider and one setting serve both modes; just the wording follows the mode.
      return (isFilled ? "Fill Strength (" : "Normal Depth (") + number(settings.depth, 2) +
             (isFilled ? "x): Adjust foreground mask sensitivity and energy weight."
                       : "x): Adjust edge prominence and normal-map slope steepness.");
    case kPlay:
      // The same button starts and stops, and the text for stopping applies while sound plays or
      // is still being generated.
      if (!mWork.IsPlaying() && !mWork.IsGenerating()) return "";
      return "Stop Preview: Stop auditioning the synthesized audio sample.";
    default:
      return "";
  }
}

}  // namespace zarvine
