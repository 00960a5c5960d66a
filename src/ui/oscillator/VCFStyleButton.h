#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

class VCFStyleButton : public IControl {
 public:
  VCFStyleButton(const IRECT& r, int param, int filterStyle, const std::string& label);

  void Draw(IGraphics& g) override;

 private:
  const int mFilterStyle;
  const std::string mLabel;
};

}  // namespace zarvine
