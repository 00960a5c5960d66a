#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

class AnnouncerOverlay : public IControl {
 public:
  explicit AnnouncerOverlay(const IRECT& r);

  void FetchNews() {}  // unless it is on its way

  void Draw(IGraphics& g) override;
};

}  // namespace zarvine
