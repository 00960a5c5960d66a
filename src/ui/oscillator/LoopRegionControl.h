#pragma once

#include "ui/oscillator/WaveformMarkerControl.h"

namespace zarvine {

// The loop of a sample between its markers, with a handle that moves it as a whole.
class LoopRegionControl : public WaveformMarkerControl, public IdleListener {
 public:
  LoopRegionControl(const IRECT& display, int param);

  void OnAttached() override;
  void OnIdleTick() override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod& mod) override;
  void Draw(IGraphics& g) override;
  bool IsHit(float x, float y) const override;

 protected:
  bool IsShown() const override { return Marks().Loops() && WaveformMarkerControl::IsShown(); }

 private:
  struct Range {
    double from = 0, to = 0;
    bool operator==(const Range&) const = default;
  };

  IRECT Handle() const;
  Range Heard() const;  // of the sample, with its modulation

  Range mShown;
  double mWantedStart = 0;  // where the hand has moved the loop's start
};

}  // namespace zarvine
