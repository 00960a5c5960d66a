// What is saved and loaded.
#include "fxedition/engine/ZarvineFXDSP.h"
#include "fxedition/plugin/SoundPath.h"
#include "fxedition/plugin/ZarvineFX.h"
#include "fxedition/state/FxPresetLibrary.h"
#include "fxedition/state/FxStateChunk.h"

namespace fxedition {

namespace {

// Relaxed values are copied one by one: the audio thread reads them meanwhile.
template <typename T>
void CopyRows(const T& from, T& to) {
  for (size_t row = 0; row < std::size(from); ++row) {
    std::copy(std::begin(from[row]), std::end(from[row]), std::begin(to[row]));
  }
}

// All but those of the arpeggiator, which no state has room for.
void CopyStoredLinks(const BlockLinks& from, BlockLinks& to) {
  CopyRows(from.lfoLinks, to.lfoLinks);
  CopyRows(from.macroLinks, to.macroLinks);
  CopyRows(from.perfLinks, to.perfLinks);
  to.changed = true;
}

}  // namespace

std::unique_ptr<SavedState> ZarvineFX::CopyState() const {
  std::lock_guard lock(stateMutex);
  auto state = std::make_unique<SavedState>();
  for (int param = 0; param < kParameters; ++param)
    state->params[size_t(param)] = ParamValue(param);
  for (int b = 0; b < kBlocks; ++b) {
    SavedState::Block& block = state->blocks[size_t(b)];
    const ZarvineFXDSP& engine = *engines[size_t(b)];
    block.customWave = engine.customWave.points;
    for (int l = 0; l < kLfos; ++l) block.lfoShapes[l] = engine.lfoShapes[l].points;
    CopyStoredLinks(engine.links, block.links);
    block.driveCrushView = driveCrushView >> b & 1;
    block.vocoderView = vocoderView >> b & 1;
  }
  state->macroNames = mMacroNames;
  state->links = links;
  state->pedalStages = mPedalStages;
  state->presetPath = presetLibrary->CurrentPresetPath();
  return state;
}

void ZarvineFX::ApplyState(const SavedState& state) {
  // Echoes of one preset are not to return in another.
  mAudio->BeginPreset([&](int param) { return state.params[size_t(param)]; });
  for (size_t param = 0; param < kParameters; ++param) Params()[param].Set(state.params[param]);
  int vocoder = 0, driveCrush = 0;
  for (int b = 0; b < kBlocks; ++b) {
    const SavedState::Block& block = state.blocks[size_t(b)];
    ZarvineFXDSP& engine = *engines[size_t(b)];
    engine.customWave.SetPoints(block.customWave);
    for (int l = 0; l < kLfos; ++l) engine.lfoShapes[l].SetPoints(block.lfoShapes[l]);
    CopyStoredLinks(block.links, engine.links);
    driveCrush |= block.driveCrushView << b;
    vocoder |= block.vocoderView << b;
  }
  driveCrushView = driveCrush;
  vocoderView = vocoder;
  for (int m = 0; m < kMacros; ++m) SetMacroName(m, state.macroNames[size_t(m)]);
  links = state.links;
  links.changed = true;
  ArrangePedals(state.pedalStages);
  presetLibrary->TakeStoredPath(state.presetPath);
  OnParamReset(iplug::kPresetRecall);
  mAudio->EndPreset();
  stateLoaded = true;
}

bool ZarvineFX::SerializeState(iplug::ByteChunk& chunk) {
  EncodeState(*CopyState(), chunk);
  return true;
}

int ZarvineFX::UnserializeState(const iplug::ByteChunk& chunk, int position) {
  std::lock_guard lock(stateMutex);
  const std::unique_ptr<SavedState> state = CopyState();
  const int end = DecodeState(chunk, position, *state);
  if (end >= 0) ApplyState(*state);
  return end;
}

std::string ZarvineFX::MacroName(int macro) const {
  std::lock_guard lock(stateMutex);
  return mMacroNames[size_t(macro)];
}

void ZarvineFX::SetMacroName(int macro, const std::string& name) {
  std::lock_guard lock(stateMutex);
  mMacroNames[size_t(macro)] = name;
  GetParam(kParamMacro + macro)->SetName(name);
  ++changes;
}

}  // namespace fxedition
