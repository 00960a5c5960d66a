#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

class OscRoutingOverlay : public IControl {
 public:
  explicit OscRoutingOverlay(const IRECT& r);

  void Draw(IGraphics& g) override;
};

}  // namespace zarvine
