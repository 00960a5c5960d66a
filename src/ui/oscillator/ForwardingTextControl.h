#pragma once

#include "framework/graphics/StockControls.h"
#include "ui/kit/Toolkit.h"

namespace zarvine {

// A label that grows with its place when the panel zooms.
class ForwardingTextControl : public ITextControl {
 public:
  ForwardingTextControl(const IRECT& r, const std::string& text, const IText& style);

  void Draw(IGraphics& g) override;

 private:
  const float mHeight;  // as it was laid out
};

}  // namespace zarvine
