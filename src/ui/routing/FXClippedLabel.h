#pragma once

#include "framework/graphics/StockControls.h"
#include "ui/Toolkit.h"

namespace zarvine {

class FXClippedLabel : public ITextControl {
 public:
  FXClippedLabel(const IRECT& r, const std::string& text, const IText& style);
};

}  // namespace zarvine
