#pragma once

#include "framework/graphics/VectorControls.h"
#include "ui/kit/Toolkit.h"

namespace zarvine {

class ModulatableKnob : public IVKnobControl {
 public:
  ModulatableKnob(const IRECT& r, int param, const std::string& label = "",
                  const IVStyle& style = {});

  void OnAttached() override;
};

}  // namespace zarvine
