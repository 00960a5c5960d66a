#pragma once

#include "ui/Toolkit.h"

namespace zarvine {

class PanicFlashOverlay : public IControl {
 public:
  explicit PanicFlashOverlay(const IRECT& r);

  void Draw(IGraphics& g) override;
};

}  // namespace zarvine
