#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

// Shows the size that the window gets while its corner is dragged.
class DebugOverlay : public IControl {
 public:
  explicit DebugOverlay(const IRECT& r);
  void Draw(IGraphics& g) override;

  bool showing = false;
  float targetWidth = 0, targetHeight = 0;
};

}  // namespace zarvine
