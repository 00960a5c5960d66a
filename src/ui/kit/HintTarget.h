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

// What an editor says of the element with this id, or else of the control with this tag. -1 stands
// for none of them, "" for no text.
using HintLookup = std::string (*)(int id, int tag);

// The uppermost control at the point, whatever part of it lies there. `except` are passed over.
HintTarget FindHintTarget(const IGraphics& graphics, float x, float y, HintLookup lookup,
                          std::initializer_list<const IControl*> except = {});

// The text of a control at a point on it.
std::string HintOf(const IGraphics& graphics, const IControl& control, float x, float y,
                   HintLookup lookup);

}  // namespace zarvine
