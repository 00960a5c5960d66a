#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

class PluginScrollBackground : public IControl {
 public:
  explicit PluginScrollBackground(const IRECT& r);

  void Draw(IGraphics& g) override;
};

}  // namespace zarvine
