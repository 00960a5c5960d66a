#pragma once

#include <string>

#include "ui/modulation/SourceHandle.h"

namespace zarvine {

// The handle of something that the player does, such as bending the pitch, or of all oscillators.
class PerformanceSourceControl : public SourceHandle {
 public:
  PerformanceSourceControl(const IRECT& r, int source, const std::string& label);

  void Draw(IGraphics& g) override;

 private:
  const std::string mLabel;
};

}  // namespace zarvine
