#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

class CustomCornerResizer : public IControl {
 public:
  explicit CustomCornerResizer(const IRECT& r);

  void Draw(IGraphics& g) override;
};

}  // namespace zarvine
