#pragma once

#include "ui/kit/GlideTriangle.h"
#include "ui/oscillator/BlockWidget.h"

namespace zarvine {

class ModulatableKnob;

// Switches "always glide", from behind the knob of the glide's time.
class TriangularAGButton : public BlockWidget<IControl> {
 public:
  TriangularAGButton(const IRECT& knobCell, int param);

  const ModulatableKnob* anchorKnob = nullptr;

  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  bool IsHit(float x, float y) const override;
  void Draw(IGraphics& g) override;

 private:
  GlideTriangle Triangle() const;
};

}  // namespace zarvine
