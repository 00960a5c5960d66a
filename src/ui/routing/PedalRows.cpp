#include "ui/routing/PedalRows.h"

#include <algorithm>

#include "engine/fx/PedalNames.h"
#include "ui/kit/FxPedalStyle.h"

namespace zarvine {

namespace {

constexpr float kPitch = 34, kAfterStage = 8;
constexpr float kGroupTop = 28, kGroupEnd = 5, kIndent = 12;
constexpr float kBar = 24, kBarGap = 6, kColumn = 150;

}  // namespace

PedalRows::PedalRows(const FxChainStages& list, const std::array<bool, kFxNodes>& open,
                     float width) {
  for (const std::vector<FxNodeId>& pedals : list) {
    const bool isGroup = pedals.size() > 1;
    const float indent = isGroup ? kIndent : 0;
    Stage stage{int(stages.size()), int(pedals.size()), {0, height, width, height}};
    if (isGroup) height += kGroupTop;
    for (const FxNodeId node : pedals) {
      if (!IsFxNode(node)) continue;
      Row row{node, stage.index, {indent, height, width - indent, height + kRow}, {}, 0};
      height += kPitch;
      const int bars = int(GetFxPedalStyle(node).params.size());
      if (open[size_t(node)] && bars > 0) {
        row.columns = std::clamp(int((width - 16) / kColumn), 2, 5);
        const float lines = float((bars + row.columns - 1) / row.columns);
        const float area = lines * (kBar + kBarGap) - kBarGap + 16;
        row.params = {row.r.L, height, row.r.R, height + area};
        height += area + kBarGap;
      }
      rows.push_back(row);
    }
    if (isGroup) height += kGroupEnd;
    stage.r.B = isGroup ? height : height - (kPitch - kRow);
    stages.push_back(stage);
    height += kAfterStage;
  }
  if (list.empty()) height = kPitch + 2;
}

PedalRows::IRECT PedalRows::Gap(int stage) const {
  if (stages.empty()) return {0, 0, 650, kRow};
  const bool isLast = stage >= int(stages.size());
  const IRECT& r = isLast ? stages.back().r : stages[size_t(stage)].r;
  const float middle = isLast ? r.B + 7 : r.T - 4;
  return {r.L, middle - 6, r.R, middle + 6};
}

std::string FxNodeName(FxNodeId node) { return NumberPedal(GetFxPedalStyle(node).name, node); }

}  // namespace zarvine
