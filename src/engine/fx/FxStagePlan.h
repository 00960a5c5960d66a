#pragma once

#include <array>
#include <cstdint>
#include <span>

#include "engine/fx/FxNodes.h"

namespace zarvine {

// The arrangement as the audio thread walks it: of fixed size, every node at most once.
struct FxStagePlan {
  int stageCount = 0;
  std::array<uint8_t, kFxNodes> stageEnd{};  // first place in `nodes` behind each stage
  std::array<uint8_t, kFxNodes> nodes{};

  std::span<const uint8_t> Nodes() const {
    return {nodes.data(), stageCount ? stageEnd[size_t(stageCount) - 1] : size_t(0)};
  }

  // Leaves out ids that name no node, and stages without any. False when a node stood in several
  // places: it plays in the first.
  bool Assign(const FxChainStages& stages);
};

}  // namespace zarvine
