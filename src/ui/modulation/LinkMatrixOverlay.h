#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

class LinkMatrixOverlay : public IControl {
 public:
  explicit LinkMatrixOverlay(const IRECT& r);

  void Draw(IGraphics& g) override;
};

}  // namespace zarvine
