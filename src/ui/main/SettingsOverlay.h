#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

class SettingsOverlay : public IControl {
 public:
  explicit SettingsOverlay(const IRECT& r);

  void LoadFromPlugin() {}

  void Draw(IGraphics& g) override;
};

}  // namespace zarvine
