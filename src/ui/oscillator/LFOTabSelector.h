#pragma once

#include "ui/kit/LfoTabs.h"
#include "ui/modulation/LinkGesture.h"
#include "ui/oscillator/BlockWidget.h"

namespace zarvine {

// Shows the pages of an oscillator's LFOs; from their tabs they are linked and copied.
class LFOTabSelector : public BlockWidget<IControl>, public LinkHandles {
 public:
  LFOTabSelector(const IRECT& r, int oscillator);

  // Where guide lines to the LFO end, also when its tab has no room for a handle.
  IRECT GetHandle(int lfo) const { return Tabs().Handle(lfo); }

  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod& mod) override;
  void OnMouseUp(float x, float y, const IMouseMod& mod) override;
  void OnTouchCancelled(float x, float y, const IMouseMod& mod) override;
  void OnMouseOver(float x, float y, const IMouseMod& mod) override;
  void OnMouseOut() override;
  bool IsHandleAt(float x, float y) const override {
    return Tabs().PlaceAt(x, y).part == LfoTabs::Part::kHandle;
  }
  void Draw(IGraphics& g) override;

 private:
  LfoTabs Tabs() const;

  const int mOscillator;
  LfoTabs::Place mHovered;
  LinkGesture mGesture;
};

}  // namespace zarvine
