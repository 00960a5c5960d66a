#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

class CompactHistoryButton : public IControl {
 public:
  CompactHistoryButton(const IRECT& r, bool redo);

  void Draw(IGraphics& g) override;

 private:
  const bool mRedo;
};

}  // namespace zarvine
