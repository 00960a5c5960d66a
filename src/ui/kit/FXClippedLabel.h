#pragma once

#include "framework/graphics/StockControls.h"
#include "ui/kit/Toolkit.h"

namespace zarvine {

// A text on a pedal's card, which may reach out of the board.
class FXClippedLabel : public ITextControl {
 public:
  using ITextControl::ITextControl;

  IRECT visiblePart;  // the board

  void Draw(IGraphics& g) override;
};

}  // namespace zarvine
