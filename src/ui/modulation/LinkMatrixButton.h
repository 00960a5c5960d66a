#pragma once

#include "ui/Toolkit.h"

namespace zarvine {

class LinkMatrixButton : public IControl {
 public:
  explicit LinkMatrixButton(const IRECT& r);

  void Draw(IGraphics& g) override;
};

}  // namespace zarvine
