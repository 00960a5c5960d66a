#pragma once

#include <vector>

#include "fxedition/ui/Toolkit.h"
#include "ui/kit/GlidingOffset.h"

namespace fxedition {

// The strip on which the eight blocks stand side by side, wider than the window. It lies behind
// their controls, and moves, hides and shows them. The wheel scrolls it, sideways with Shift; with
// Alt it is dragged.
class PluginScrollControl : public IControl {
 public:
  static constexpr float kBlockWidth = 520, kBlockPitch = 540, kMargin = 20;
  static constexpr float kTop = 130, kBottom = 1606;  // as the places of its children count

  PluginScrollControl();

  // `place` is the control's own rectangle, while nothing is scrolled.
  void AddChild(IControl* control, int block, int page);
  void UpdateChildLayout();    // after a change of what is shown
  void StepScrollAnimation();  // of a glide, with every tick

  void Draw(IGraphics&) override {}
  void OnResize() override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod& mod) override;
  void OnMouseUp(float x, float y, const IMouseMod& mod) override;
  void OnTouchCancelled(float x, float y, const IMouseMod& mod) override { OnMouseUp(x, y, mod); }
  void OnMouseWheel(float x, float y, const IMouseMod& mod, float notches) override;

 private:
  struct Child {
    IControl* control;
    IRECT place;
    int block, page;
  };

  std::vector<Child> mChildren;
  GlidingOffset mX, mY;
  bool mPanning = false;
};

}  // namespace fxedition
