#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

class CustomWaveEditor : public IControl {
 public:
  explicit CustomWaveEditor(const IRECT& r);

  void Draw(IGraphics& g) override;
};

}  // namespace zarvine
