// What an audio block is about: its time, who plays and what is linked.
#include <algorithm>
#include <cmath>

#include "dsp/SyncDivisionTable.h"
#include "engine/ZarvineDSP.h"
#include "engine/fx/PedalBoard.h"
#include "plugin/AudioBlock.h"
#include "plugin/Capture.h"
#include "plugin/HeldKeys.h"
#include "plugin/LiveRecording.h"
#include "plugin/LiveWaveformRing.h"
#include "plugin/OfflineRender.h"
#include "plugin/Settings.h"
#include "plugin/Zarvine.h"
#include "plugin/arrangement/SongPlayer.h"
#include "plugin/links/ModulatedGlobals.h"

namespace zarvine {

void Zarvine::BeginBlock(double** inputs, double** outputs, int frames) {
  block.inputs = inputs;
  block.outputs = outputs;
  for (int c = 0; c < 2; ++c) block.master[c] = c < block.outputCount ? outputs[c] : nullptr;
  block.frames = frames;
}

void Zarvine::FollowSampleRate() {
  const double rate = GetSampleRate();
  if (rate > 0 && std::abs(rate - engines[0].sampleRate) > 1) ResetRate();
}

void Zarvine::FindTempo() {
  const double master = settings.masterTempo;
  block.tempo = master;
  if (block.rendering) {
    block.tempo = offlineRender.tempo;
  } else if (HasHostTime() && Time().tempo > 10) {
    block.tempo = Time().tempo;
  }
  if (!(block.tempo > 0)) block.tempo = master > 10 ? master : 120;
  block.hostPlays = !block.rendering && HasHostTime() && Time().playing && Time().beatPosition >= 0;
  // One that holds nothing, nor is about to, leaves the beat to the host.
  const bool songCounts = transport.hasContent || recordedMidi.recording || !block.hostPlays;
  block.songLeads = transport.playing && songCounts;
  // The song keeps to its limits, and all that plays beside it to the song.
  if (block.songLeads) block.tempo = std::clamp(block.tempo, kSlowestTempo, kFastestTempo);
  if (!block.rendering) capture.tempo = block.tempo;
}

void Zarvine::FindBeat() {
  block.transportStart = transport.position;
  block.playing = transport.playing || block.hostPlays;
  const double beatsPerFrame = UsableTempo(block.tempo) / 60 / engines[0].sampleRate;
  if (block.songLeads) {
    block.beatClock = block.transportStart;
  } else if (block.hostPlays) {
    block.beatClock = Time().beatPosition + block.played * beatsPerFrame;
  }
  block.beatPosition = block.beatClock;
  block.beatClock += block.frames * beatsPerFrame;
}

void Zarvine::AdvanceSong() {
  SongBlock next{block.frames, block.tempo, engines[0].sampleRate, block.rendering || HostWaits(),
                 block.songLeads};
  next.inputLatency = InputLatency();
  for (const ZarvineDSP& engine : engines) next.oscillatorsSoloed |= engine.params.IsOn(kSlotSolo);
  const bool countedIn = transport.countingIn;
  song.Advance(next);
  lanesAreDue |= countedIn && !transport.countingIn;  // the song has begun within the block
}

void Zarvine::FollowFxRouting() {
  pedals.BeginBlock({block.tempo, ParamValue(kParamMasterSwing) / 100, block.playing});
}

void Zarvine::BeginEngineBlocks() {
  EngineBlock start;
  start.frames = block.frames;
  start.beatPosition = block.beatPosition;
  start.tempo = block.tempo;
  start.transportRunning = block.playing;
  start.swing = ParamValue(kParamMasterSwing) / 100;
  start.scaleRoot = heldKeys.scaleRoot;
  start.scale = heldKeys.scaleIndex;
  start.stepsDue = block.clock % kStepFrames == 0 || !HasSteps();
  start.rests = std::none_of(engines.begin(), engines.end(),
                             [](const ZarvineDSP& engine) { return engine.AreVoicesActive(); });
  for (ZarvineDSP& engine : engines) engine.BeginBlock(start);
}

void Zarvine::RenderLfos() {
  for (ZarvineDSP& engine : engines) engine.ProcessLfos();
}

void Zarvine::ReadRoutingRecords() {
  int sounding = 0;
  for (int o = 0; o < kOscillators; ++o) sounding |= engines[size_t(o)].AreVoicesActive() << o;
  for (int o = 0; o < kOscillators; ++o) {
    const SlotValues& params = engines[size_t(o)].params;
    OscRoutingRecord& routing = ensemble.oscillators[size_t(o)].routing;
    const bool plays = params.IsOn(kSlotOscOn) || (sounding >> o & 1);
    routing.dfm = params.IsOn(kSlotDfm);
    routing.afm = params.IsOn(kSlotAfm);
    routing.am = params.IsOn(kSlotAm);
    routing.solo = params.IsOn(kSlotSolo);
    routing.sendMask = params.Whole(kSlotSendTo) & 0xff & ~(1 << o);
    // An oscillator that was switched off modulates on until those that hear it are silent, or
    // their notes would sound another way from some buffer on.
    routing.on = plays || (routing.on && (routing.sendMask & sounding));
    routing.blend = params[kSlotBlend];
    routing.spectralBlend = int(HeardParamValue(ParamIndex::PerOscSpectralBlend(o)));
    engines[size_t(o)].resampleSample = HeardParamValue(ParamIndex::PerOscSampleResample(o)) >= 0.5;
    engines[size_t(o)].trackWaveform =
        offlineRender.waveforms || (waveforms.wantedOscillators.load() >> o & 1) != 0;
  }
}

int Zarvine::FindSoloedTracks() const {
  int tracks = 0;
  for (int o = 0; o < kOscillators; ++o) tracks |= song.Played().tracks[size_t(o)].soloed << o;
  return tracks;
}

// Allocates for the longest block so far.
void Zarvine::FitBlockBuffers(int frames) {
  if (frames <= block.capacity) return;
  const int capacity = ensemble.FitBuffers(frames);
  globals.FitBuffers(capacity);
  song.FitBuffers(capacity);
  pedals.FitBuffers(capacity);
  block.Grow(capacity);
}

}  // namespace zarvine
