#pragma once

#include "ui/kit/HintSource.h"
#include "ui/kit/Toolkit.h"

namespace zarvine {

class CompactMacroButton : public IControl, public HintSource {
 public:
  explicit CompactMacroButton(const IRECT& r);

  void Draw(IGraphics& g) override;
  std::string HintTextAt(float x, float y) const override;
};

}  // namespace zarvine
