#pragma once

#include "ui/Toolkit.h"

namespace zarvine {

class ShowTopPanelButton : public IControl {
 public:
  explicit ShowTopPanelButton(const IRECT& r);

  void Draw(IGraphics& g) override;
};

}  // namespace zarvine
