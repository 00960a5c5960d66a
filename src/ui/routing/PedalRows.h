#pragma once

#include <array>
#include <string>
#include <vector>

#include "engine/fx/FxNodes.h"
#include "framework/graphics/Types.h"

namespace zarvine {

// Where the rows of the routing matrix's list of pedals stand: a row for each pedal, open ones with
// a bar for each parameter below, a frame around those that run side by side. Units of an unzoomed
// view, from the top left of the list.
struct PedalRows {
  using IRECT = iplug::igraphics::IRECT;
  static constexpr float kRow = 28, kHeader = 20;

  struct Row {
    FxNodeId node = 0;
    int stage = 0;
    IRECT r;
    IRECT params;     // absent while it is closed
    int columns = 0;  // of bars there
  };
  struct Stage {
    int index = 0;
    int pedals = 0;
    IRECT r;
    IRECT Header() const { return {r.L + 4, r.T, r.R, r.T + kHeader}; }
  };

  PedalRows() = default;
  PedalRows(const FxChainStages& list, const std::array<bool, kFxNodes>& open, float width);

  // Before the stage of that number; the one behind the last stage too.
  IRECT Gap(int stage) const;

  std::vector<Stage> stages;
  std::vector<Row> rows;
  float height = 0;
};

std::string FxNodeName(FxNodeId node);  // "DELAY", "DELAY 2"

}  // namespace zarvine
