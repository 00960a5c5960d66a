#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

class ExportButton : public IControl {
 public:
  explicit ExportButton(const IRECT& r);

  void Draw(IGraphics& g) override;
};

}  // namespace zarvine
