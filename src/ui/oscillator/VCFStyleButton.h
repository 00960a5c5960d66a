#pragma once

#include <string>

#include "ui/oscillator/BlockWidget.h"

namespace zarvine {

// One of the four circuits that the filter can be.
class VCFStyleButton : public BlockWidget<IControl> {
 public:
  VCFStyleButton(const IRECT& r, int param, int filterStyle, const std::string& label);

  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void Draw(IGraphics& g) override;

 private:
  const int mFilterStyle;
  const std::string mLabel;
  const float mHeight;  // as it was laid out, for the zoom
};

}  // namespace zarvine
