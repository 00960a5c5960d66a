#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

class TuneControl : public IControl {
 public:
  TuneControl(const IRECT& r, int param);

  void Draw(IGraphics& g) override;
};

}  // namespace zarvine
