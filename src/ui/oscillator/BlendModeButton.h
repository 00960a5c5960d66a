#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

class BlendModeButton : public IControl {
 public:
  BlendModeButton(const IRECT& r, int param);

  void CloseMenu() {}

  void OnAttached() override;
  void Draw(IGraphics& g) override;
};

}  // namespace zarvine
