#pragma once

#include "ui/oscillator/BlockWidget.h"

namespace zarvine {

// The notes of the octave that reach an oscillator; those that sound can be lit.
class MiniKeyboardControl : public BlockWidget<IControl> {
 public:
  MiniKeyboardControl(const IRECT& r, int param);

  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void Draw(IGraphics& g) override;

 private:
  int Mask() const;  // a bit for each note

  const int mOscillator;
};

}  // namespace zarvine
