#pragma once

#include "ui/oscillator/MediaTab.h"

namespace zarvine {

// Opens the picture that a sample was made from.
class ImageWaveformTab : public MediaTab {
 public:
  ImageWaveformTab(const IRECT& r, int oscillator)
      : MediaTab(r, oscillator, "IMAGE", IColor::Opaque(0, 140, 200)) {}

  void OnMouseDown(float x, float y, const IMouseMod& mod) override;

 protected:
  bool Belongs(const OscillatorMedia& media) const override;
};

}  // namespace zarvine
