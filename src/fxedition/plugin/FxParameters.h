#pragma once

#include <span>

#include "framework/core/IParam.h"

namespace fxedition {

// Defines the parameters of the effects edition, FxParamLayout. `params` is the whole list and
// outlives its display functions.
void DefineFxParameters(std::span<iplug::IParam> params);

}  // namespace fxedition
