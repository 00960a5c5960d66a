#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

class PresetDisplayControl : public IControl {
 public:
  explicit PresetDisplayControl(const IRECT& r);

  void Draw(IGraphics& g) override;
};

}  // namespace zarvine
