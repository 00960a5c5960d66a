#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

class AnnouncerOverlay : public IControl {
 public:
  explicit AnnouncerOverlay(const IRECT& r);

  void Draw(IGraphics& g) override;
};

}  // namespace zarvine
