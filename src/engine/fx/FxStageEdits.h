#pragma once

#include "engine/fx/FxNodes.h"

namespace zarvine {

// What the user does with the arrangement of pedals. Each edit takes a list of stages and gives the
// new one; the same list when there is nothing to change. No edit leaves an empty stage. A "gap" is
// the place before the stage of that number.

bool IsPlaced(const FxChainStages& stages, FxNodeId node);

FxChainStages RemovePedal(FxChainStages stages, FxNodeId node);
// The pedal comes to stand alone in the gap, wherever it was before.
FxChainStages PutInGap(FxChainStages stages, FxNodeId node, int gap);
// It joins a stage before the pedal at `position`, counted with the pedal itself where it is; -1
// the end, or where it is. Behind the last stage it stands alone.
FxChainStages PutInStage(FxChainStages stages, FxNodeId node, int stage, int position = -1);

FxChainStages MoveStage(FxChainStages stages, int stage, int gap);
FxChainStages MergeStage(FxChainStages stages, int stage, int into);

}  // namespace zarvine
