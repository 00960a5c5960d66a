#pragma once

#include <span>

#include "framework/core/IParam.h"

namespace zarvine {

// Defines the block of 219 parameters of each oscillator, and the seven of each that stand in the
// global range. `params` is the whole list of the instrument and outlives its display functions.
void DefineOscillatorParameters(std::span<iplug::IParam> params);

}  // namespace zarvine
