#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

// Lies over the window while a source that belongs to one oscillator, an LFO or an output of its
// arpeggiator, is on its way to a parameter: shows what a drop would do, and takes the clicks of
// one that was picked.
class ModulationOverlayControl : public IControl {
 public:
  explicit ModulationOverlayControl(const IRECT& r);

  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseOver(float x, float y, const IMouseMod& mod) override;
  void OnMouseWheel(float x, float y, const IMouseMod& mod, float notches) override;
  bool IsHit(float x, float y) const override;
  void Draw(IGraphics& g) override;

 private:
  bool IsActive() const;
};

}  // namespace zarvine
