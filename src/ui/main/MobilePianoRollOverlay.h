#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

class MobilePianoRollOverlay : public IControl {
 public:
  explicit MobilePianoRollOverlay(const IRECT& r);

  void Draw(IGraphics& g) override;
};

}  // namespace zarvine
