#pragma once

#include <span>

#include "framework/core/IParam.h"

namespace zarvine {

// Defines what stands above the oscillator blocks: master and performance controls, the pedals of
// all chains, and how much of each oscillator enters which of them. `params` is the whole list of
// the instrument and outlives its display functions.
void DefineGlobalParameters(std::span<iplug::IParam> params);

}  // namespace zarvine
