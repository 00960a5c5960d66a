#pragma once

#include "ui/Toolkit.h"

namespace zarvine {

class VideoSynthButton : public IControl {
 public:
  explicit VideoSynthButton(const IRECT& r);

  void Draw(IGraphics& g) override;
};

}  // namespace zarvine
