// Takes a picture of the whole instrument.
#include "engine/ZarvineDSP.h"
#include "engine/fx/PedalBoard.h"
#include "media/MicTake.h"
#include "media/OscillatorMedia.h"
#include "persistence/Autosave.h"
#include "persistence/PanelState.h"
#include "persistence/StateChunk.h"
#include "persistence/presets/PresetLibrary.h"
#include "plugin/HeldKeys.h"
#include "plugin/LiveWaveformRing.h"
#include "plugin/Settings.h"
#include "plugin/Zarvine.h"
#include "plugin/arrangement/MicTakes.h"
#include "plugin/arrangement/RecordedSoFar.h"

namespace zarvine {

bool Zarvine::SerializeState(iplug::ByteChunk& chunk) {
  const auto state = std::make_unique<SavedState>();
  {
    // What grows is copied in one go; it is written to the chunk after that. Hosts save while they
    // play: the engines' lock would cost a block of sound.
    std::lock_guard lock(projectMutex);
    CopyEditedState(*state);
    state->chord = heldKeys.Chord();
    state->project = project;
    if (recordedSoFar) recordedSoFar->AddTo(state->project);
  }
  state->project.tempo = settings.masterTempo;
  state->scaleRoot = heldKeys.scaleRoot;
  state->scale = heldKeys.scaleIndex;
  state->chordPlayback = heldKeys.chordPlayback;
  state->oneKeyFlip = heldKeys.oneKeyFlip;
  for (int param = 0; param < kParameters; ++param) {
    state->params[size_t(param)] = OwnParamValue(param);
  }
  for (int o = 0; o < kOscillators; ++o) {
    state->project.tracks[size_t(o)].soloed = OwnParamValue(ParamIndex::Block(o, kSlotSolo)) >= 0.5;
  }
  state->stages = pedals.Stages();
  for (size_t node = 0; node < state->sums.size(); ++node) {
    state->sums[node] = pedals.Sum(FxNodeId(node));
  }
  state->links = links;
  for (size_t o = 0; o < kOscillators; ++o) {
    state->oscillators[o].links = engines[o].modulation.depths;
    state->oscillators[o].arpLink = arpLink[o];
    state->oscillators[o].media = *media[o].Get();
    state->oscillatorSpeed[o] = waveforms.oscillatorSpeed[o];
  }
  for (size_t t = 0; t < kWaveformTracks; ++t) state->trackSpeed[t] = waveforms.trackSpeed[t];
  state->modified = stateModified;
  EncodeState(*state, chunk);
  return true;
}

bool Zarvine::KeepRecordedSoFar(std::shared_ptr<RecordedSoFar> recorded, uint64_t revision) {
  const MicTake& take = unsavedTakes.current;
  const std::lock_guard lock(projectMutex);
  if (recorded && revision != projectRevision) return true;  // it belongs to another project
  if (take.IsInFile() && take.First().loadCount == micTakes.loadCount) {
    if (!recorded) recorded = std::make_shared<RecordedSoFar>();
    recorded->micClip = take.Clip(settings.masterTempo);
  }
  if (recorded && !recordedSoFar) stateModified = true;
  if (recorded) autosave.hasChanged = true;
  recordedSoFar = std::move(recorded);
  return recordedSoFar != nullptr;
}

// What belongs to the UI thread; after a host has restored a state, that may be still to come.
void Zarvine::CopyEditedState(SavedState& state) const {
  if (restoredState) {
    const SavedState& coming = restoredState->state;
    state.oscillators = coming.oscillators;
    state.macroNames = coming.macroNames;
    state.presetPath = coming.presetPath;
    return;
  }
  state.macroNames = macroNames;
  state.presetPath = presetLibrary.CurrentPresetPath();
  for (size_t o = 0; o < kOscillators; ++o) {
    const ZarvineDSP& engine = engines[o];
    SavedOscillator& saved = state.oscillators[o];
    saved.shapes[0] = {engine.drawnWave.points, engine.mirrorWave};
    for (size_t l = 0; l < kLfos; ++l) {
      saved.shapes[l + 1] = {engine.lfoShapes[l].points, engine.lfos[l].mirror};
      saved.lfoNoiseSeed[l] = engine.lfos[l].perNoteRandom;
    }
    saved.showsFxPage = panels.oscillatorFxPage[o];
    saved.showsVocoderPage = panels.oscillatorVocoderPage[o];
    saved.noteHighlight = panels.noteHighlight[o];
  }
}

}  // namespace zarvine
