#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

class FXScrollbarsDrawer : public IControl {
 public:
  explicit FXScrollbarsDrawer(const IRECT& r);

  void Draw(IGraphics& g) override;
};

}  // namespace zarvine
