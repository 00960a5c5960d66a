// A new sample rate or block size.
#include <algorithm>

#include "dsp/AWTables.h"
#include "engine/ZarvineDSP.h"
#include "engine/fx/PedalBoard.h"
#include "plugin/AudioBlock.h"
#include "plugin/HeldKeys.h"
#include "plugin/Zarvine.h"
#include "plugin/arrangement/SongPlayer.h"
#include "plugin/links/ModulatedGlobals.h"

namespace zarvine {

void Zarvine::OnReset() {
  std::lock_guard lock(engineMutex);
  song.Resync(GetBlockSize());
  UpdateDcBlockerCoefficient();
  ResetRate();
  // The program goes on listening while no device plays. A host tells nobody of a lift meanwhile.
  if (heldKeys.IsPedalDown()) heldKeys.SetPedal(IsStandalone());
  block.ForEachCut([](CutFade& cut) { cut.Clear(); });
}

// Everything that depends on rate and block size; all falls silent.
void Zarvine::ResetRate() {
  const double rate = GetSampleRate() > 0 ? GetSampleRate() : 44100;
  const int frames = GetBlockSize() > 0 ? GetBlockSize() : 512;
  AWTables::Instance();
  ApplyChangedParams();
  heldKeys.ReleaseAll();
  heldKeys.RestartLanes();
  requests.Ask(kRedrawKeyboards);
  for (ZarvineDSP& engine : engines) {
    engine.Reset(rate, frames);
    engine.SetSidechainInput(nullptr, nullptr);
  }
  block.capacity = 0;
  FitBlockBuffers(frames);
  ensemble.Silence();
  song.Silence();
  for (DcBlocker& blocker : block.dcBlockers) blocker.Clear();
  block.volume.Reset();
  block.clock = block.playedUntil = 0;  // steps fall on the same frames in every render of a song
  wheelHands = {};

  SettleModulation();
  pedals.InitPedals(rate);
  pedals.PrepareAudioEngine();
}

// Everything that moves smoothly is where it leads to.
void Zarvine::SettleModulation() {
  globals.LinksChanged();
  globals.Collect();
  globals.Settle();
  for (ZarvineDSP& engine : engines) {
    engine.ResetModulationState();
    engine.RefreshModulationSums();
  }
}

}  // namespace zarvine
