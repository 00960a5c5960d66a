#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

class WaveformMenu : public IControl {
 public:
  WaveformMenu(const IRECT& r, int param);

  void Draw(IGraphics& g) override;
};

}  // namespace zarvine
