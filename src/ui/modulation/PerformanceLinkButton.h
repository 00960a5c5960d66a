#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

class PerformanceLinkButton : public IControl {
 public:
  explicit PerformanceLinkButton(const IRECT& r);

  void Draw(IGraphics& g) override;
};

}  // namespace zarvine
