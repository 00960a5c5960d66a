#pragma once

#include "ui/Toolkit.h"

namespace zarvine {

class PresetDisplayControl : public IControl {
 public:
  explicit PresetDisplayControl(const IRECT& r);

  void Draw(IGraphics& g) override;
};

}  // namespace zarvine
