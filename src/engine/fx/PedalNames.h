#pragma once

#include <iterator>
#include <string>

#include "engine/fx/FxNodes.h"

namespace zarvine {

inline constexpr const char* kPedalNames[] = {"EQ",     "Distortion", "Bitcrusher", "Compressor",
                                              "Phaser", "Flanger",    "Chorus",     "Filter",
                                              "Delay",  "Reverb",     "Volume"};
static_assert(std::size(kPedalNames) == kPedalVolume + 1);

// A pedal's name with the number of its chain, or a volume stage's with that of its oscillator.
inline std::string NumberPedal(const std::string& name, FxNodeId node) {
  return node < 10 ? name : name + " " + std::to_string(GetFxNodeChain(node) + 1);
}

// "Delay", "Delay 2", "Volume 1": on cards and in the texts of presets. "": there is no such node.
inline std::string PedalName(FxNodeId node) {
  return IsFxNode(node) ? NumberPedal(kPedalNames[GetFxNodePedalType(node)], node) : "";
}

}  // namespace zarvine
