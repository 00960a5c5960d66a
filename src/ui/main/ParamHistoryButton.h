#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

// Undoes or redoes the last step.
class ParamHistoryButton : public IControl {
 public:
  ParamHistoryButton(const IRECT& r, bool redo);

  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void Draw(IGraphics& g) override;

 private:
  const bool mRedo;
};

}  // namespace zarvine
