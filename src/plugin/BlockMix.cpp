// From the oscillators' outputs to the master output: pedals, volume and what plays on top.
#include <algorithm>
#include <cmath>
#include <utility>

#include "dsp/FrameMath.h"
#include "engine/ZarvineDSP.h"
#include "engine/fx/PedalBoard.h"
#include "plugin/AudioBlock.h"
#include "plugin/OfflineRender.h"
#include "plugin/Settings.h"
#include "plugin/Zarvine.h"
#include "plugin/links/ModulatedGlobals.h"

namespace zarvine {

void Zarvine::RunPedals() {
  const bool any = std::any_of(ensemble.pedalInputs.begin(), ensemble.pedalInputs.end(),
                               [](const FxOscillator& oscillator) { return oscillator.IsHeard(); });
  if (pedals.IsBypassed() || !any) return;
  pedals.SnapshotFxRouting(ensemble.pedalInputs, block.outputCount,
                           block.cut.IsHeard() || ensemble.GoesOn());
  const auto play = [&](int offset, int length) {
    globals.MovePedals(-1, offset);
    pedals.ProcessFxRouting(block.outputs, length, offset);
  };
  ForEachFxSubBlock(block.frames, play, block.clock);
}

ZARVINE_HOT void Zarvine::ApplyMasterStage() {
  if (block.rendering && offlineRender.forTrack) return;
  const double volume = HeardParamValue(kParamMasterVolume);
  const auto rests = [&](int c) {
    const double* const output = block.master[c];
    return !output ||
           (output[0] == 0 && IsSteady(output, block.frames) && block.dcBlockers[c].IsAtRest());
  };
  if (block.volume.value == volume && rests(0) && rests(1)) return;  // silence stays silence
  block.volume.Follow(volume, kGainPart, block.volumeLane.data(), block.frames);
  for (int c = 0; c < 2; ++c) {
    double* output = block.master[c];
    DcBlocker& blocker = block.dcBlockers[c];
    if (!output) continue;
    RemoveNonFinite(output, block.frames);
    Scale(output, block.volumeLane.data(), block.frames);
    if (settings.enableDCBlocker) {
      blocker.Process(output, block.frames);
    } else {
      blocker.Clear();
    }
  }
}

void Zarvine::FadeOverCuts() {
  const double rate = engines[0].sampleRate;
  const auto fade = [&](CutFade& cut, double* left, double* right, bool goesOn) {
    int done = 0;
    const auto play = [&](int end) {
      if (end > done)
        cut.Process(left ? left + done : left, right ? right + done : right, end - done);
      done = end;
    };
    for (int frame : pedals.Cuts()) {
      play(frame);
      // What a silent pedal had swallowed comes back in its middle. No note begins after frame 0.
      goesOn || frame > 0 ? cut.Enter(rate) : cut.BeginAt(rate);
    }
    play(block.frames);
  };
  fade(block.cut, block.master[0], block.master[1], ensemble.GoesOn());

  for (int o = 0; 5 + 2 * o < block.outputCount; ++o) {
    const PlayedOscillator& played = ensemble.oscillators[size_t(o)];
    CutFade& cut = block.busCuts[size_t(o)];
    if (std::exchange(block.modulators[size_t(o)], played.routedSource) != played.routedSource) {
      cut.Enter(rate);
    }
    if (!played.IsSilent() || cut.IsHeard())
      fade(cut, block.outputs[4 + 2 * o], block.outputs[5 + 2 * o], played.goesOn);
  }
  pedals.EndBlock();
}

// What leaves the instrument is a number that a device can play.
ZARVINE_HOT void Zarvine::LimitOutputs() {
  const bool comesBack = block.rendering && offlineRender.forTrack;  // the master may turn it down
  const auto limit = [&](int channel) {
    double* output = channel < block.outputCount ? block.outputs[channel] : nullptr;
    if (!output) return 0.0;
    return comesBack ? PeakOf(output, block.frames, 0) : LimitOutput(output, block.frames);
  };
  block.peak = std::max(limit(0), limit(1));
  for (int o = 0; o < kOscillators; ++o) {
    const PlayedOscillator& played = ensemble.oscillators[size_t(o)];
    if (played.IsSilent()) continue;
    limit(4 + 2 * o);
    limit(5 + 2 * o);
  }
}

}  // namespace zarvine
