#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

class NoteHighlightButton : public IControl {
 public:
  NoteHighlightButton(const IRECT& r, int oscillator);

  void Draw(IGraphics& g) override;

 private:
  const int mOscillator;
};

}  // namespace zarvine
