#pragma once

#include "framework/graphics/VectorControls.h"
#include "ui/kit/Toolkit.h"

namespace zarvine {

class LFORetrigToggleButton : public IVToggleControl {
 public:
  LFORetrigToggleButton(const IRECT& r, int param, const IVStyle& style, const std::string& label);
};

}  // namespace zarvine
