#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

// Shows and hides the table of all links.
class LinkMatrixButton : public IControl {
 public:
  explicit LinkMatrixButton(const IRECT& r);

  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void Draw(IGraphics& g) override;
};

}  // namespace zarvine
