#pragma once

#include "ui/oscillator/WaveformMarkerControl.h"

namespace zarvine {

// The loop of a sample between its markers, with a handle that moves it as a whole.
class LoopRegionControl : public WaveformMarkerControl {
 public:
  LoopRegionControl(const IRECT& display, int param);

  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod& mod) override;
  void Draw(IGraphics& g) override;
  bool IsHit(float x, float y) const override;

 protected:
  bool IsShown() const override { return Marks().Loops() && WaveformMarkerControl::IsShown(); }

 private:
  IRECT Handle() const;

  double mWantedStart = 0;  // where the hand has moved the loop's start
};

}  // namespace zarvine
