// The audio block, from top to bottom. Its steps stand in the files that Zarvine.h names.
#include <algorithm>
#include <array>

#include "dsp/DspTables.h"
#include "dsp/voice/Voice.h"
#include "engine/ZarvineDSP.h"
#include "framework/core/DenormalGuard.h"
#include "plugin/AudioBlock.h"
#include "plugin/Capture.h"
#include "plugin/HeldKeys.h"
#include "plugin/LiveRecording.h"
#include "plugin/OfflineRender.h"
#include "plugin/PreviewSound.h"
#include "plugin/Zarvine.h"
#include "plugin/arrangement/SongPlayer.h"
#include "plugin/links/ModulatedGlobals.h"
#include "spectrometer/SpectrumRingBuffer.h"

namespace zarvine {

namespace {

void Silence(double** outputs, int channels, int frames) {
  for (int c = 0; c < channels; ++c) {
    if (outputs[c]) std::fill_n(outputs[c], frames, 0.0);
  }
}

// The same channels, from a later frame on.
struct PartOfBlock {
  double* channels[4 + 2 * kOscillators] = {};

  PartOfBlock(double** whole, int count, int frame) {
    for (int c = 0; c < std::min(count, int(std::size(channels))); ++c)
      if (whole[c]) channels[c] = whole[c] + frame;
  }
};

}  // namespace

void Zarvine::ProcessBlock(double** inputs, double** outputs, int frames) {
  if (frames < 1) return;
  const iplug::DenormalGuard guard;
  if (offlineRender.IsActiveElsewhere()) return Silence(outputs, ConnectedOutputs(), frames);
  std::unique_lock lock(engineMutex, std::defer_lock);
  if (HostWaits()) {
    lock.lock();
  } else if (!lock.try_lock()) {
    return SkipBlock(outputs, frames);
  }
  if (offlineRender.IsActiveElsewhere()) return Silence(outputs, ConnectedOutputs(), frames);

  block.rendering = offlineRender.active;
  block.inputCount = block.rendering ? 0 : ConnectedInputs();
  block.outputCount = block.rendering ? 2 : ConnectedOutputs();
  // Notes begin between two blocks, and there curves and some links move parameters, so a long one
  // is played in parts.
  for (int done = 0, part; done < frames; done += part) {
    ApplyChangedParams();
    if (!block.rendering) {
      TakeWaitingMidi();
      PlayDueMidi();
    }
    FollowPlayer(frames - done);
    part = FramesToNextStep(frames - done);
    PartOfBlock in(inputs, block.inputCount, done), out(outputs, block.outputCount, done);
    block.played = done;
    PlayPart(in.channels, out.channels, part);
  }
}

void Zarvine::PlayPart(double** inputs, double** outputs, int frames) {
  BeginBlock(inputs, outputs, frames);
  FinishMidi();
  WatchPlayhead();
  FollowSampleRate();
  FitBlockBuffers(frames);
  FindTempo();
  FindAudibleTracks();
  ApplyAutomationLanes();
  FindBeat();
  FollowFxRouting();
  globals.BeginBlock(frames, block.clock);
  globals.Collect();
  BeginEngineBlocks();
  RenderLfos();

  ReadInput();  // hosts may give the same buffers for inputs and outputs
  Silence(outputs, block.outputCount, frames);
  SyncArpLinks();
  AdvanceSong();
  RenderInputSide();
  FeedSidechains();

  ensemble.BeginBlock(block);
  ReadRoutingRecords();
  if (ensemble.FindActivity() || recording.armed) {
    PlayFullBlock();
  } else {
    PlayIdleBlock();
  }
  song.RenderAudio(block.master[0], block.master[1], false);
  ApplyMasterStage();
  if (!block.rendering && !HostWaits()) {
    preview.Render(block.master[0], block.master[1], frames, engines[0].sampleRate);
  }
  CapturePosition();  // pauses belong to a film, too
  song.RenderClicks(block.master[0], block.master[1], heldKeys.scaleRoot);
  FadeOverCuts();
  LimitOutputs();
  globals.ShowMacros();
  UpdateLevelMeters();
  spectrum.Write(outputs, block.outputCount, frames);
  RecordOutput();
  ensemble.EndBlock();
  for (ZarvineDSP& engine : engines) engine.EndBlock();
  block.clock += uint64_t(frames);
}

int Zarvine::FramesToNextStep(int most) const {
  int frames = most;
  if (!block.rendering && !comingMidi.IsEmpty()) {
    frames = std::min(frames, comingMidi.Front().offset);
  }
  if (player.IsPlaying()) frames = player.FramesToNextCurve(player.FramesToNextNote(frames));
  frames = globals.FramesToMacroStep(frames);
  if (HasSteps() || ArpeggiatorsPlay()) {
    frames = std::min(frames, kStepFrames - int(block.clock % kStepFrames));
  }
  return frames;
}

// Whether arpeggiators play, or may start to with the song's next notes. Fast ones play more notes
// than a long part can hold.
bool Zarvine::ArpeggiatorsPlay() const {
  return std::any_of(engines.begin(), engines.end(), [&](const ZarvineDSP& engine) {
    return engine.arp.on && (player.IsPlaying() || !engine.arpeggiator.IsIdle());
  });
}

// Whether links move now that have only one value for each block.
bool Zarvine::HasSteps() const {
  const bool isPlayed = block.clock < block.playedUntil;
  const unsigned movedMacros = globals.sourcedMacros | globals.GlidingMacros();
  if (globals.movesSteps || ensemble.HasCircles()) return true;
  if (globals.playerSteps && (isPlayed || ensemble.MayPassOnLead())) return true;
  return std::any_of(engines.begin(), engines.end(), [&](const ZarvineDSP& engine) {
    const ModulationRoutes& routes = engine.modulation.routes;
    return engine.params.IsOn(kSlotOscOn) &&
           (routes.movesSteps || (isPlayed && routes.playerSteps) ||
            (routes.macroSteps & movedMacros));
  });
}

// What the player moves is heard gliding for some time. Arpeggiators play on by themselves.
void Zarvine::FollowPlayer(int frames) {
  for (ZarvineDSP& engine : engines) {
    const bool moves = engine.modulation.playerMoves;
    if (!moves && engine.arp.heldCount == 0) continue;
    engine.modulation.playerMoves = false;
    block.playedUntil = block.clock + uint64_t(frames + kPlayerGlides);
  }
}

// The engines are busy: the audience hears a gap, and nothing moves on.
void Zarvine::SkipBlock(double** outputs, int frames) {
  const int channels = ConnectedOutputs();
  Silence(outputs, channels, frames);
  for (auto& level : capture.levels) level = 0.0f;
  spectrum.Write(outputs, channels, frames);
}

void Zarvine::PlayFullBlock() {
  ensemble.ConnectModulationSources();
  globals.RunArpeggiators(ensemble.HasRested(), true);
  ensemble.FindModulatedBlends();
  globals.MoveMaster(ensemble.HasRested(), true);
  ensemble.Connect(FindSoloedTracks());
  ensemble.Render(globals.MacroOwners());
  ensemble.Mix();
  RunPedals();
}

// No oscillator sounds, but clocks, LFOs and arpeggiators go on.
void Zarvine::PlayIdleBlock() {
  if (!song.IsHeard()) SettleAutomation();
  globals.RunArpeggiators(true, false);
  globals.MoveMaster(true, false);
  ensemble.Rest();
  PrefaultDspTables();
}

int Zarvine::SoundingVoices() const {
  int count = 0;
  for (const ZarvineDSP& engine : engines) {
    for (const Voice& voice : engine.ActiveVoices()) count += voice.GetBusy();
  }
  return count;
}

}  // namespace zarvine
