#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

class CompactSpectralButton : public IControl {
 public:
  explicit CompactSpectralButton(const IRECT& r);

  void Draw(IGraphics& g) override;
};

}  // namespace zarvine
