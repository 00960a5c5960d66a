#pragma once

#include "ui/kit/Toolkit.h"
#include "ui/oscillator/BlockWidget.h"

namespace zarvine {

class ModulatableKnob;

// "Always glide": a triangle that looks out from behind the knob of the glide's time.
class TriangularAGButton : public BlockWidget<IControl> {
 public:
  TriangularAGButton(const IRECT& knobCell, int param);

  const ModulatableKnob* anchorKnob = nullptr;

  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  bool IsHit(float x, float y) const override;
  void Draw(IGraphics& g) override;

 private:
  struct Corner {
    float x, y, radius;
  };
  Corner CornerAt(int index) const;  // in the window
  void TracePath(IGraphics& g, float offset) const;
};

}  // namespace zarvine
