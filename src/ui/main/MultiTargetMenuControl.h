#pragma once

#include <string>

#include "ui/oscillator/BlockWidget.h"

namespace zarvine {

// Which oscillators this one is sent to.
class MultiTargetMenuControl : public BlockWidget<IControl> {
 public:
  MultiTargetMenuControl(const IRECT& r, int param);

  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnPopupMenuHover(IPopupMenu*) override {}  // entries are switches, not values
  void OnPopupMenuSelection(IPopupMenu* menu) override;
  bool IsDirty() override;
  void Draw(IGraphics& g) override;

 private:
  int Targets() const;  // a bit for each

  const int mOscillator;
  bool mShownRouted = false;
  IPopupMenu mMenu;
};

}  // namespace zarvine
