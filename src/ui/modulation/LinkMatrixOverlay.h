#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

class LinkMatrixOverlay : public IControl {
 public:
  explicit LinkMatrixOverlay(const IRECT& r);

  bool TakeKey(const IKeyPress& /*key*/) { return false; }  // true: handled

  void Draw(IGraphics& g) override;
};

}  // namespace zarvine
