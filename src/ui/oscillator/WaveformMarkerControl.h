#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

class WaveformMarkerControl : public IControl {
 public:
  WaveformMarkerControl(const IRECT& r, int param, const IColor& colour);

  void OnAttached() override;
  void Draw(IGraphics& g) override;

 private:
  const IColor mColour;
};

}  // namespace zarvine
