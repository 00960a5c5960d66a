#pragma once

#include "ui/kit/CompactButton.h"

namespace zarvine {

// Undoes or redoes the last step.
class ParamHistoryButton : public CompactButton {
 public:
  ParamHistoryButton(const IRECT& r, bool redo) : CompactButton(r), mRedo(redo) {}

  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void Draw(IGraphics& g) override;

 private:
  const bool mRedo;
};

}  // namespace zarvine
