#pragma once

#include <span>

#include "engine/fx/FxNodes.h"
#include "framework/core/IParam.h"

namespace zarvine {

// A parameter that is a plain number.
struct NumberRow {
  int index;  // among all of the plug-in
  const char* name;
  double def, min, max, step;
  const char* label = "";
};

void DefineNumbers(std::span<const NumberRow> rows, std::span<iplug::IParam> params);

// Defines what the ten pedals of one chain are set with, from kParamFirstPedal on. `params` is the
// whole list of the plug-in and outlives the display functions.
void DefinePedalParameters(std::span<iplug::IParam> params);

// A delay's times are shown as note values while its own chain's "Delay Sync" is on.
void ShowDelayTimes(std::span<iplug::IParam> params, FxNodeId delay);

}  // namespace zarvine
