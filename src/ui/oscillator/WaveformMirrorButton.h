#pragma once

#include "ui/oscillator/WaveButton.h"

namespace zarvine {

// Mirrors the wave of an oscillator or of an LFO: rising waves become falling ones, a drawn wave
// runs backwards, and all others turn upside down.
class WaveformMirrorButton : public WaveButton {
 public:
  WaveformMirrorButton(const IRECT& r, int oscillator, int lfo = -1);

  void OnMouseDown(float x, float y, const IMouseMod& mod) override;

 protected:
  bool IsShown() const override;
  Face GetFace() const override;
  void DrawIcon(IGraphics& g, const IColor& colour) override;

 private:
  int WaveParam() const;
  int Wave() const;
  bool IsMirrored() const;

  const int mLfo;
};

}  // namespace zarvine
