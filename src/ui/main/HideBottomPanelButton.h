#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

class HideBottomPanelButton : public IControl {
 public:
  explicit HideBottomPanelButton(const IRECT& r);

  void Draw(IGraphics& g) override;
};

}  // namespace zarvine
