#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

class LoopFadeFader : public IControl {
 public:
  LoopFadeFader(const IRECT& r, int param, const IColor& colour);

  void Draw(IGraphics& g) override;

 private:
  const IColor mColour;
};

}  // namespace zarvine
