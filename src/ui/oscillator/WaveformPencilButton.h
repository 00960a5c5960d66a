#pragma once

#include "ui/oscillator/WaveButton.h"

namespace zarvine {

// Opens the editor of a drawn wave, or that of a sample. It is there while its oscillator or LFO
// plays one.
class WaveformPencilButton : public WaveButton {
 public:
  enum Mode { kDrawLfo, kDrawWave, kEditSample };
  WaveformPencilButton(const IRECT& r, int oscillator, int lfo, int mode);

  void OnMouseDown(float x, float y, const IMouseMod& mod) override;

 protected:
  bool IsShown() const override;
  Face GetFace() const override;
  void DrawIcon(IGraphics& g, const IColor& colour) override;

 private:
  const int mLfo;
  const int mMode;
};

}  // namespace zarvine
