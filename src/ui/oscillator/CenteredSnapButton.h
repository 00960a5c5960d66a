#pragma once

#include "ui/kit/Toolkit.h"
#include "ui/oscillator/BlockWidget.h"

namespace zarvine {

// A small round switch in the middle of a knob.
class CenteredSnapButton : public BlockWidget<IControl> {
 public:
  CenteredSnapButton(const IRECT& knobCell, int param, const std::string& label);

  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  bool IsHit(float x, float y) const override;
  void Draw(IGraphics& g) override;

 private:
  const std::string mLabel;
};

}  // namespace zarvine
