#pragma once

#include "ui/Toolkit.h"

namespace zarvine {

class SettingsOverlay : public IControl {
 public:
  explicit SettingsOverlay(const IRECT& r);

  void Draw(IGraphics& g) override;
};

}  // namespace zarvine
