#pragma once

#include "framework/graphics/VectorControls.h"
#include "ui/kit/Toolkit.h"

namespace zarvine {

class ModulatableKnob : public IVKnobControl {
 public:
  ModulatableKnob(const IRECT& r, int param, const std::string& label = "",
                  const IVStyle& style = {});

  void UpdateLinkMask();  // after a change of links to its parameter

  uint32_t linkMask = 0;  // the kinds of sources that move it, see LinkBits

  void OnAttached() override;
};

}  // namespace zarvine
