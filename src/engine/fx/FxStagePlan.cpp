#include "engine/fx/FxStagePlan.h"

#include <bitset>

namespace zarvine {

bool FxStagePlan::Assign(const FxChainStages& stages) {
  *this = {};
  std::bitset<kFxNodes> placed;
  bool unique = true;
  uint8_t end = 0;
  for (const auto& stage : stages) {
    const uint8_t begin = end;
    for (FxNodeId node : stage) {
      if (!IsFxNode(node)) continue;
      if (placed[node]) {
        unique = false;
        continue;
      }
      placed[node] = true;
      nodes[end++] = uint8_t(node);
    }
    if (end > begin) stageEnd[stageCount++] = end;
  }
  return unique;
}

}  // namespace zarvine
