// How an engine is built and brought back to silence.
#include <algorithm>
#include <limits>

#include "dsp/voice/VoiceSet.h"
#include "engine/ZarvineDSP.h"

namespace zarvine {
namespace {
// Builds an engine with its first voices and takes it back to a silent, repeatable state. Reset
// sets the sample rate and buffer sizes first, then drops notes, modulation and LFO phases, so
// that the later steps already work with the new rate. KillAllNotes and CutAllNotes both go
// through ForgetNotes and differ in what becomes of voices that sound. The LFOs of the voices take
// their settings from the engine's, so ResetLfoPhases renews the engine's first.
constexpr int kDefaultVoices = 8, kDefaultBlockSize = 512;
}  // namespace

ZarvineDSP::ZarvineDSP(int oscillator)
    : arpeggiator(*this, queue, mLfoRestarts),
      mVoices(std::make_unique<VoiceSet>(*this, kDefaultVoices)) {
  index = oscillator;
  mHeldBack.reserve(kKeys);
  modulation.playerChanges.reserve(512);
  for (Voice& voice : *mVoices) allocator.AddVoice(&voice);
  // The callback holds `this`, so the engine must stay at its address as long as the allocator may
  // call it.
  allocator.addVoice = [this] { AddVoice(); };
  SetPolyphony(kDefaultVoices);
  SetMpeZones(0, 16);
}

ZarvineDSP::~ZarvineDSP() = default;

void ZarvineDSP::AddVoice() {
  Voice& voice = mVoices->Add();
  // The voice is set up and silent before the allocator learns of it and can give it a note.
  SetUpLfos(voice);
  voice.HardReset();
  allocator.AddVoice(&voice);
  activeVoices = allocator.ActiveVoices();
}

void ZarvineDSP::TakeVoiceMemory(const VoiceNeeds& needs) const { mVoices->TakeMemory(needs); }

void ZarvineDSP::Reset(double newSampleRate, int blockSize) {
  // Without a usable size the present capacity stays, or 512 if there is none yet: after blocks of
  // 256, a size of 0 means 256 again.
  if (blockSize < 1) blockSize = blockCapacity > 0 ? blockCapacity : kDefaultBlockSize;
  sampleRate = newSampleRate;
  for (LfoGenerator& lfo : lfos) lfo.SetSampleRate(sampleRate);
  SetBlockCapacity(blockSize);
  SetSampleRateAndBlockSize(sampleRate, blockSize);
  KillAllNotes();
  blockStart = 0;
  mFrames = 0;
  // What is random comes again: a song sounds the same in every render.
  arpeggiator.RestartRandom();
  sampleRandom = 1;
  waveNotes = 0;
  std::fill(std::begin(lfoNotes), std::end(lfoNotes), 0);

  for (const LaneBus*& source : oscSources) source = nullptr;
  monoMix = nullptr;
  for (int l = 0; l < kLfos; ++l) UpdateLfoActive(l);
  ResetModulationState();
  RefreshLoop();
  modulation.flipFlop = 1.0;
  mTransportRunning = false;
  ResetLfoPhases();
}

void ZarvineDSP::SetBlockCapacity(int frames) {
  blockCapacity = std::max(frames, 1);
  mVoices->Prepare();
  arpeggiator.ReserveBuffers(blockCapacity);
  mControls.SetCapacity(blockCapacity, lanes);
  mVocoder.SetCapacity(blockCapacity);
  // These only grow: going from 512 frames to 64 leaves them at 512.
  if (vocoderEnvelopes.Frames() < blockCapacity) vocoderEnvelopes.Resize(blockCapacity);
}

void ZarvineDSP::KillAllNotes() {
  ForgetNotes();
  voicesActive = false;
  for (Voice& voice : *mVoices) voice.HardReset();
  tails.fill({});
}

void ZarvineDSP::CutAllNotes() {
  ForgetNotes();
  for (Voice& voice : *mVoices) {
    // A busy voice hands off to a tail, so `tails` isn't emptied here as it is in KillAllNotes.
    voice.GetBusy() ? voice.HandOffToTail() : voice.HardReset();
  }
}

void ZarvineDSP::ForgetNotes() {
  DropQueuedMidi();
  modulation.EndBlock(std::numeric_limits<int>::max());
  MidiVoiceHost::Reset();
  // The tables are replaced as a whole first; ClearNoteState then writes its own start values into
  // the new ones, such as -1 for no lane.
  notes = NoteTables();
  ClearNoteState();
  arpeggiator.ClearNotes();
  mLfoRestarts.Clear();
  for (LfoDisplay& display : lfoDisplay) display.Clear();
  mTrackedVoice = -1;
  mSoundingPitchClasses = 0;
  sampleVoice = -1;
  samplePlayhead = -1.0f;
}

// What the engine knows of the keys; voices that sound go on.
void ZarvineDSP::ClearNoteState() {
  ClearLinkedNoteState();
  for (int key = 0; key < kKeys; ++key) {
    const size_t k = size_t(key);
    notes.laneQueue[k].Clear();
    notes.arrivals[k].Clear();
    notes.lane[k] = -1;
    notes.held[k] = notes.pendingTie[k] = false;
  }
  notes.heldCount = 0;
  mChordGlide.Clear();
}

void ZarvineDSP::ClearLinkedNoteState() {
  notes.activeKeyMap = -1;
  notes.lastKey = -1;
  for (auto& linked : notes.linkedQueue) linked.Clear();
  notes.linkedKeyMaps.fill({});
  mHoldsBackNoteOffs = false;
  mChordKeys.fill(false);
  mHeldBack.clear();
}

void ZarvineDSP::ForgetGlides() {
  notes.glideSourcePitch = -1;
  notes.lastPitch.fill(-1);
  notes.glideFrom.fill(-1);
  mChordGlide.Clear();
}

void ZarvineDSP::ResetModSmoothing() {
  mControls.JumpTo(ControlValues());
  // The bend that is applied takes on its target at once, so nothing glides over from before the
  // reset.
  modulation.appliedPitchBend = modulation.pitchBend;
  mBendNext = 0;
}

void ZarvineDSP::ResetModulationState() {
  ResetModSmoothing();
  for (int m = 0; m < kMacros; ++m) {
    SetMacroModulation(m, nullptr, 0);
    for (MacroLink& link : modulation.macroLinks[m]) link = MacroLink();
  }
  modulation.RebuildRoutes();
}

// They start anew, those of the voices with all settings of the engine's.
void ZarvineDSP::ResetLfoPhases() {
  for (int l = 0; l < kLfos; ++l) {
    // The settings are copied first: Renew overwrites this same LFO with a default one before it
    // applies them, and a reference into it would then read defaults.
    Renew(lfos[l], LfoSettings(lfos[l]));
    lfoOutput[l] = 0;
  }
  for (Voice& voice : *mVoices) SetUpLfos(voice);
}

void ZarvineDSP::Renew(LfoGenerator& lfo, const LfoSettings& settings) const {
  const EnvelopeGenerator envelope = lfo.envelope;  // of a note that goes on
  lfo = LfoGenerator();
  lfo.envelope = envelope;
  static_cast<LfoSettings&>(lfo) = settings;
  lfo.phaseOffset = lfo.startPhase;
  // The new generator doesn't know the engine's rate until here.
  lfo.SetSampleRate(sampleRate);
}

void ZarvineDSP::SetUpLfos(Voice& voice) {
  for (int l = 0; l < kLfos; ++l) {
    // These settings come from another object, the engine's LFO, so they need no copy.
    Renew(voice.lfos[l], lfos[l]);
    // Comes after Renew, which replaces all of the LFO except its envelope.
    voice.lfos[l].envAmount = params[LfoSlot(l, kLfoEnvAmount)];
  }
}

}  // namespace zarvine
