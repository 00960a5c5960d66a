#pragma once

#include "ui/oscillator/BlockWidget.h"

namespace zarvine {

// Lets the note mask of an oscillator show what sounds.
class NoteHighlightButton : public BlockWidget<IControl> {
 public:
  NoteHighlightButton(const IRECT& r, int oscillator);

  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void Draw(IGraphics& g) override;

 private:
  const int mOscillator;
  const float mHeight;  // as it was laid out, for the zoom
};

}  // namespace zarvine
