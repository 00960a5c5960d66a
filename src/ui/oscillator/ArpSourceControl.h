#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

class ArpSourceControl : public IControl {
 public:
  ArpSourceControl(const IRECT& r, int oscillator, int source, const std::string& label);

  void Draw(IGraphics& g) override;

 private:
  const int mOscillator;
  const int mSource;
  const std::string mLabel;
};

}  // namespace zarvine
