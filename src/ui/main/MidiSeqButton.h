#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

class MidiSeqButton : public IControl {
 public:
  explicit MidiSeqButton(const IRECT& r);

  void Draw(IGraphics& g) override;
};

}  // namespace zarvine
