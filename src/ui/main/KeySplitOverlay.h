#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

class KeySplitOverlay : public IControl {
 public:
  explicit KeySplitOverlay(const IRECT& r);

  void Draw(IGraphics& g) override;
};

}  // namespace zarvine
