#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

class PanicFlashOverlay : public IControl {
 public:
  explicit PanicFlashOverlay(const IRECT& r);

  void Draw(IGraphics& g) override;
};

}  // namespace zarvine
