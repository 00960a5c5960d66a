#include <vector>

#include "framework/core/IParam.h"
#include "fxedition/engine/PedalRack.h"
#include "fxedition/plugin/FxParameters.h"
#include "fxedition/state/FxStateChunk.h"

namespace fxedition {

std::string StartMacroName(int macro) { return "Macro " + std::to_string(macro + 1); }

std::unique_ptr<SavedState> StartState() {
  auto state = std::make_unique<SavedState>();
  std::vector<iplug::IParam> params(kParameters);
  DefineFxParameters(params);
  for (size_t param = 0; param < kParameters; ++param) state->params[param] = params[param].Value();
  const CustomShape sine;
  for (SavedState::Block& block : state->blocks) {
    block.customWave = sine.points;
    for (auto& shape : block.lfoShapes) shape = sine.points;
  }
  for (int m = 0; m < kMacros; ++m) state->macroNames[size_t(m)] = StartMacroName(m);
  state->pedalStages = InitialStages();
  return state;
}

}  // namespace fxedition
