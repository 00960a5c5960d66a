#pragma once

#include "fxedition/ui/Toolkit.h"
#include "ui/kit/LinkModeState.h"

namespace fxedition {

// Lies over the window. Lines lead from the handle of a source to all that it moves, while the
// pointer is on either, and to the pointer while the source is on its way to a knob. It takes the
// presses after a source was picked, and one beside the knobs ends that. Beneath the blocks' menus
// it shows which block sends to which.
class MacroLinkOverlay : public IControl {
 public:
  MacroLinkOverlay();

  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseWheel(float x, float y, const IMouseMod& mod, float notches) override;
  void OnMouseOver(float x, float y, const IMouseMod& mod) override;
  bool IsHit(float x, float y) const override;
  void Draw(IGraphics& g) override;

 private:
  using Point = LinkModeState::Point;

  void DrawTargets(IGraphics& g, int source) const;
  void DrawSendConnections(IGraphics& g) const;

  Point CentreOf(int tag) const;  // not set: it isn't seen
  Point LfoTab(int block, int lfo) const;
  Point FxLamp() const;
  Point FindHandle(int source) const;
  Point FindInBlock(int param) const;  // the switch that shows a hidden knob
};

}  // namespace fxedition
