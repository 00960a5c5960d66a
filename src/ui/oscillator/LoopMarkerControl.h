#pragma once

#include "ui/oscillator/WaveformMarkerControl.h"

namespace zarvine {

// The start or the end of a sample's loop.
class LoopMarkerControl : public WaveformMarkerControl {
 public:
  using WaveformMarkerControl::WaveformMarkerControl;

 protected:
  bool IsShown() const override { return Marks().Loops() && WaveformMarkerControl::IsShown(); }
};

}  // namespace zarvine
