#pragma once

#include <string>

#include "ui/modulation/SourceHandle.h"
#include "ui/oscillator/BlockWidget.h"

namespace zarvine {

// The handle of one of the four outputs of an oscillator's arpeggiator.
class ArpSourceControl : public BlockWidget<SourceHandle> {
 public:
  // `output`: 0 length, 1 note, 2 velocity, 3 step.
  ArpSourceControl(const IRECT& r, int oscillator, int output, const std::string& label);

  void Draw(IGraphics& g) override;

 private:
  const std::string mLabel;
};

}  // namespace zarvine
