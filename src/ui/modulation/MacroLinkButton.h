#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

class MacroLinkButton : public IControl {
 public:
  MacroLinkButton(const IRECT& r, int macro);

  void Draw(IGraphics& g) override;

 private:
  const int mMacro;
};

}  // namespace zarvine
