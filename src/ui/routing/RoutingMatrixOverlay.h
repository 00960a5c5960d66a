#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

class RoutingMatrixOverlay : public IControl {
 public:
  explicit RoutingMatrixOverlay(const IRECT& r);

  void Draw(IGraphics& g) override;
};

}  // namespace zarvine
