#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

class NewsButton : public IControl {
 public:
  explicit NewsButton(const IRECT& r);

  void Draw(IGraphics& g) override;
};

}  // namespace zarvine
