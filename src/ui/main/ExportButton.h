#pragma once

#include "ui/Toolkit.h"

namespace zarvine {

class ExportButton : public IControl {
 public:
  explicit ExportButton(const IRECT& r);

  void Draw(IGraphics& g) override;
};

}  // namespace zarvine
