#pragma once

#include <span>

#include "engine/fx/FxNodes.h"
#include "framework/graphics/Types.h"

namespace zarvine {

struct FxPedalParamLabel {
  int param;  // in chain 1
  const char* label;
};

// How a type of pedal is shown in the lists of stages.
struct FxPedalStyle {
  const char* name;
  iplug::igraphics::IColor colour;
  std::span<const FxPedalParamLabel> params;  // the mix is the last
};

const FxPedalStyle& GetFxPedalStyle(FxNodeId node);

}  // namespace zarvine
