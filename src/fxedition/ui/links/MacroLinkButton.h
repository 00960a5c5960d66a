#pragma once

#include "fxedition/ui/links/LinkGesture.h"

namespace fxedition {

// The L from which a macro is linked, or an output of an arpeggiator. Under the pointer, lines lead
// from it to all that the source moves.
class MacroLinkButton : public IControl {
 public:
  MacroLinkButton(const IRECT& r, int source);  // ModSourceId

  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod& mod) override;
  void OnMouseUp(float x, float y, const IMouseMod& mod) override;
  void OnTouchCancelled(float x, float y, const IMouseMod& mod) override;
  void OnMouseOver(float x, float y, const IMouseMod& mod) override;
  void OnMouseOut() override;
  void Draw(IGraphics& g) override;

 private:
  const int mSource;
  LinkGesture mGesture;
};

}  // namespace fxedition
