#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

class ParamHistoryButton : public IControl {
 public:
  ParamHistoryButton(const IRECT& r, bool redo);

  void Draw(IGraphics& g) override;

 private:
  const bool mRedo;
};

}  // namespace zarvine
