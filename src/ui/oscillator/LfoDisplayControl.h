#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

// What an LFO does just now, or its envelope while that is turned.
class LfoDisplayControl : public IControl {
 public:
  LfoDisplayControl(const IRECT& r, int oscillator, int lfo);

  void Draw(IGraphics& g) override;

 private:
  double Value(int field) const;  // of the LFO's parameter, see LfoField
  double Rate() const;            // Hz
  void DrawEnvelope(IGraphics& g, int changedField) const;
  void DrawCourse(IGraphics& g) const;

  const int mOscillator;
  const int mLfo;
};

}  // namespace zarvine
