#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

// Lies over the window. Lines lead from the handle of a source to all that it moves, while the
// pointer is on either or the source is on its way to a parameter. It takes the clicks that link
// a picked source which all oscillators share.
class MacroLinkOverlay : public IControl {
 public:
  explicit MacroLinkOverlay(const IRECT& r);

  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseOver(float x, float y, const IMouseMod& mod) override;
  void OnMouseWheel(float x, float y, const IMouseMod& mod, float notches) override;
  bool IsHit(float x, float y) const override;
  void Draw(IGraphics& g) override;
};

}  // namespace zarvine
