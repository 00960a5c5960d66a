#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

// The ground of a page that takes the place of others.
class DimmedOverlayControl : public IControl {
 public:
  DimmedOverlayControl(const IRECT& r, const IColor& colour);

  void Draw(IGraphics& g) override;

 private:
  const IColor mColour;
};

}  // namespace zarvine
