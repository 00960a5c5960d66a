#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

// Shows and hides the panel with the sources for which the row above the keyboard has no room.
class PerformanceLinkButton : public IControl {
 public:
  explicit PerformanceLinkButton(const IRECT& r);

  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void Draw(IGraphics& g) override;
};

}  // namespace zarvine
