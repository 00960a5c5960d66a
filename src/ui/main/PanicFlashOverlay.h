#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

// A red rim around the window that fades: all sound was ended.
class PanicFlashOverlay : public IControl {
 public:
  explicit PanicFlashOverlay(const IRECT& r);

  void Flash();

  void Draw(IGraphics& g) override;
};

}  // namespace zarvine
