#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

class CompactPanicButton : public IControl {
 public:
  explicit CompactPanicButton(const IRECT& r);

  void Draw(IGraphics& g) override;
};

}  // namespace zarvine
