#pragma once

#include "engine/ParamIndex.h"
#include "framework/core/PluginConfig.h"

namespace zarvine {

constexpr int kParameters = kFirstGlobalParam + kGlobalParams;
constexpr int kPresets = 1;
constexpr const char* kVersion = "1.0.63";

// What the instrument tells the layer below and hosts of itself.
iplug::PluginConfig MakeConfig(iplug::Deliverable kind, int parameters, int presets);

}  // namespace zarvine
