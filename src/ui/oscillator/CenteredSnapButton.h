#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

class CenteredSnapButton : public IControl {
 public:
  CenteredSnapButton(const IRECT& r, int param, const std::string& label);

  void Draw(IGraphics& g) override;

 private:
  const std::string mLabel;
};

}  // namespace zarvine
