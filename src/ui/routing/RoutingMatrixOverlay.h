#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

class RoutingMatrixOverlay : public IControl {
 public:
  explicit RoutingMatrixOverlay(const IRECT& r);

  void ShowOscillator(int /*oscillator*/) {}  // marks it; -1 none
  void ReloadFromPlugin() {}                  // after a load

  void Draw(IGraphics& g) override;
};

}  // namespace zarvine
