#pragma once

#include "ui/Toolkit.h"

namespace zarvine {

class MobilePianoRollOverlay : public IControl {
 public:
  explicit MobilePianoRollOverlay(const IRECT& r);

  void Draw(IGraphics& g) override;
};

}  // namespace zarvine
