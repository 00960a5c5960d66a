#pragma once

#include "ui/kit/HintSource.h"
#include "ui/oscillator/BlockWidget.h"

namespace zarvine {

// While a display shows an envelope or a filter, this draws it once more over the markers and
// buttons of its wave, and a click brings the wave back. Else it isn't there.
class WaveformPreviewControl : public BlockWidget<IControl>, public HintSource {
 public:
  WaveformPreviewControl(const IRECT& r, int oscillator, int lfo = -1);

  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  bool IsDirty() override;
  void Draw(IGraphics& g) override;
  bool IsHit(float x, float y) const override;
  std::string HintTextAt(float x, float y) const override;

 private:
  IControl* ShownDisplay() const;  // null while the wave is shown

  const int mOscillator;
  const int mLfo;
};

}  // namespace zarvine
