#pragma once

#include <initializer_list>
#include <string>

#include "ui/kit/Toolkit.h"

namespace zarvine {

// A control and what there is to say of it.
struct HintTarget {
  const IControl* control = nullptr;
  std::string text;

  bool operator==(const HintTarget&) const = default;
};

// The uppermost control at the point, whatever part of it lies there. `except` are passed over.
HintTarget FindHintTarget(const IGraphics& graphics, float x, float y,
                          std::initializer_list<const IControl*> except);

// The text of a control at a point on it.
std::string HintOf(const IGraphics& graphics, const IControl& control, float x, float y);

}  // namespace zarvine
