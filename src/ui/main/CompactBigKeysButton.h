#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

class CompactBigKeysButton : public IControl {
 public:
  explicit CompactBigKeysButton(const IRECT& r);

  void Draw(IGraphics& g) override;
};

}  // namespace zarvine
