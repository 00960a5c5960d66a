#pragma once

#include "ui/oscillator/MediaTab.h"

namespace zarvine {

// Opens the video that a sample was made from.
class VideoWaveformTab : public MediaTab {
 public:
  VideoWaveformTab(const IRECT& r, int oscillator)
      : MediaTab(r, oscillator, "VIDEO", IColor::Opaque(255, 180, 40)) {}

  void OnMouseDown(float x, float y, const IMouseMod& mod) override;

 protected:
  bool Belongs(const OscillatorMedia& media) const override;
};

}  // namespace zarvine
