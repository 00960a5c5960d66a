#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

class TriangularAGButton : public IControl {
 public:
  TriangularAGButton(const IRECT& r, int param);

  IControl* anchorKnob = nullptr;  // the glide time

  void Draw(IGraphics& g) override;
};

}  // namespace zarvine
