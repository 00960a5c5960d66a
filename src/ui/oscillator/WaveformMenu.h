#pragma once

#include "ui/kit/HintSource.h"
#include "ui/kit/Toolkit.h"

namespace zarvine {

class WaveformMenu : public IControl, public HintSource {
 public:
  WaveformMenu(const IRECT& r, int param);

  void Draw(IGraphics& g) override;
  std::string HintTextAt(float x, float y) const override;
};

}  // namespace zarvine
