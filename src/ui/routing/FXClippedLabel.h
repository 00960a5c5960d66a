/*
 * A text label that adds only a constructor to ITextControl.
 */
#pragma once

#include "framework/graphics/StockControls.h"
#include "ui/kit/Toolkit.h"

namespace zarvine {

class FXClippedLabel : public ITextControl {
 public:
  FXClippedLabel(const IRECT& r, const std::string& text, const IText& style);
};

}  // namespace zarvine
