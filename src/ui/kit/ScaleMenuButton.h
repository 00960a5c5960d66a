#pragma once

#include <functional>
#include <span>

#include "ui/kit/CompactButton.h"

namespace zarvine {

// Shows the scale of the whole window, and changes it.
class ScaleMenuButton : public CompactButton {
 public:
  struct Actions {
    std::function<void(IControl& button, IPopupMenu& menu, const IRECT& r)> showMenu;
    std::function<void(float scale)> choose;
    std::function<bool()> isCovered;  // then it rests
  };
  ScaleMenuButton(const IRECT& r, std::span<const float> scales, Actions actions)
      : CompactButton(r), mScales(scales), mActions(std::move(actions)) {}

  void Draw(IGraphics& g) override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnPopupMenuSelection(IPopupMenu* menu) override;
  bool IsHit(float x, float y) const override;

 private:
  const std::span<const float> mScales;
  const Actions mActions;
  IPopupMenu mMenu;
};

}  // namespace zarvine
