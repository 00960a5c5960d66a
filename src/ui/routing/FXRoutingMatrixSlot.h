#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

// How much of an oscillator enters a pedal: a click opens or closes it, a drag sets it. On a volume
// stage it is a fader.
class FXRoutingMatrixSlot : public IControl {
 public:
  FXRoutingMatrixSlot(const IRECT& r, int param, int oscillator, bool isVolume);

  IRECT visiblePart;  // the board

  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseDblClick(float x, float y, const IMouseMod& mod) override { OnMouseDown(x, y, mod); }
  void OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod& mod) override;
  void OnMouseUp(float x, float y, const IMouseMod& mod) override;
  void OnTouchCancelled(float x, float y, const IMouseMod& mod) override;
  void OnMouseWheel(float x, float y, const IMouseMod& mod, float notches) override;
  bool IsHit(float x, float y) const override;
  void Draw(IGraphics& g) override;

 private:
  const int mOscillator;
  const bool mIsVolume;
  bool mMoved = false;
  float mPressX = 0, mPressY = 0;
};

}  // namespace zarvine
