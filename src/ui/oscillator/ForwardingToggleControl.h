#pragma once

#include "framework/graphics/VectorControls.h"
#include "ui/kit/Toolkit.h"

namespace zarvine {

class ForwardingToggleControl : public IVToggleControl {
 public:
  ForwardingToggleControl(const IRECT& r, int param, const IVStyle& style,
                          const std::string& offText, const std::string& onText);
};

}  // namespace zarvine
