#pragma once

#include <array>
#include <memory>
#include <string>
#include <vector>

#include "engine/fx/FxNodes.h"
#include "framework/core/ByteChunk.h"
#include "fxedition/engine/CustomShape.h"
#include "fxedition/engine/FxLinks.h"

namespace fxedition {

// All that a saved state keeps.
struct SavedState {
  std::array<double, kParameters> params{};
  struct Block {
    std::vector<ShapePoint> customWave, lfoShapes[kLfos];
    BlockLinks links;  // but for those of the arpeggiator
    bool driveCrushView = false, vocoderView = false;
  };
  std::array<Block, kBlocks> blocks;
  std::array<std::string, kMacros> macroNames;
  GlobalLinks links;
  zarvine::FxChainStages pedalStages;
  std::string presetPath;  // that is shown; "" none. It comes from whoever made the state
};

// What a fresh plug-in starts with.
std::unique_ptr<SavedState> StartState();
std::string StartMacroName(int macro);

void EncodeState(const SavedState& state, iplug::ByteChunk& chunk);

// Reads over `state`: what an older chunk doesn't hold keeps its value. Returns the next position,
// or -1 with `state` untouched for what is no state of this edition. Parameters that are no numbers
// become NaN.
int DecodeState(const iplug::ByteChunk& chunk, int position, SavedState& state);

}  // namespace fxedition
