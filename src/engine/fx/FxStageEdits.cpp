#include "engine/fx/FxStageEdits.h"

#include <algorithm>
#include <utility>

namespace zarvine {

namespace {

struct Place {
  int stage = -1, position = -1;
};

Place FindPedal(const FxChainStages& stages, FxNodeId node) {
  for (size_t s = 0; s < stages.size(); ++s) {
    const auto found = std::find(stages[s].begin(), stages[s].end(), node);
    if (found != stages[s].end()) return {int(s), int(found - stages[s].begin())};
  }
  return {};
}

// True: its stage went with it, and those behind moved up.
bool Take(FxChainStages& stages, const Place& place) {
  if (place.stage < 0) return false;
  std::vector<FxNodeId>& stage = stages[size_t(place.stage)];
  stage.erase(stage.begin() + place.position);
  if (!stage.empty()) return false;
  stages.erase(stages.begin() + place.stage);
  return true;
}

}  // namespace

bool IsPlaced(const FxChainStages& stages, FxNodeId node) {
  return FindPedal(stages, node).stage >= 0;
}

FxChainStages RemovePedal(FxChainStages stages, FxNodeId node) {
  Take(stages, FindPedal(stages, node));
  return stages;
}

FxChainStages PutInGap(FxChainStages stages, FxNodeId node, int gap) {
  if (!IsFxNode(node)) return stages;
  const Place from = FindPedal(stages, node);
  if (Take(stages, from) && from.stage < gap) --gap;
  stages.insert(stages.begin() + std::clamp(gap, 0, int(stages.size())), {node});
  return stages;
}

FxChainStages PutInStage(FxChainStages stages, FxNodeId node, int stage, int position) {
  if (!IsFxNode(node)) return stages;
  const int count = int(stages.size());
  if (stage < 0 || stage >= count) return PutInGap(std::move(stages), node, count);
  const Place from = FindPedal(stages, node);
  if (from.stage == stage) {
    if (position < 0 || stages[size_t(stage)].size() == 1) return stages;
    if (from.position < position) --position;
  }
  if (Take(stages, from) && from.stage < stage) --stage;
  std::vector<FxNodeId>& target = stages[size_t(stage)];
  const int end = int(target.size());
  target.insert(target.begin() + (position < 0 ? end : std::min(position, end)), node);
  return stages;
}

FxChainStages MoveStage(FxChainStages stages, int stage, int gap) {
  const int count = int(stages.size());
  if (stage < 0 || stage >= count) return stages;
  std::vector<FxNodeId> moved = std::move(stages[size_t(stage)]);
  stages.erase(stages.begin() + stage);
  if (stage < gap) --gap;
  stages.insert(stages.begin() + std::clamp(gap, 0, count - 1), std::move(moved));
  return stages;
}

FxChainStages MergeStage(FxChainStages stages, int stage, int into) {
  const int count = int(stages.size());
  if (stage < 0 || stage >= count || into < 0 || into >= count || into == stage) return stages;
  std::vector<FxNodeId>& target = stages[size_t(into)];
  const std::vector<FxNodeId>& moved = stages[size_t(stage)];
  target.insert(target.end(), moved.begin(), moved.end());
  stages.erase(stages.begin() + stage);
  return stages;
}

}  // namespace zarvine
