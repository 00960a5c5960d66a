#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

class SharedImportOscChooserControl : public IControl {
 public:
  explicit SharedImportOscChooserControl(const IRECT& r);

  void Draw(IGraphics& g) override;
};

}  // namespace zarvine
