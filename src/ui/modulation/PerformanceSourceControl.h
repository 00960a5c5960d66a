#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

class PerformanceSourceControl : public IControl {
 public:
  PerformanceSourceControl(const IRECT& r, int source, const std::string& label);

  void Draw(IGraphics& g) override;

 private:
  const int mSource;
  const std::string mLabel;
};

}  // namespace zarvine
