#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

class MacroLabelControl : public IControl {
 public:
  MacroLabelControl(const IRECT& r, int macro);

  void Draw(IGraphics& g) override;

 private:
  const int mMacro;
};

}  // namespace zarvine
