#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

class LinkMatrixButton : public IControl {
 public:
  explicit LinkMatrixButton(const IRECT& r);

  void Draw(IGraphics& g) override;
};

}  // namespace zarvine
