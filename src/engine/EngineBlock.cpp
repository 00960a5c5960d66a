// One audio block of an engine.
#include <algorithm>
#include <cmath>
#include <utility>

#include "dsp/voice/VoiceGroup.h"
#include "dsp/voice/VoiceSet.h"
#include "engine/ZarvineDSP.h"

namespace zarvine {
namespace {

constexpr int kNoteClockEnd = 1 << 30;
// A bend goes this part of its way, then waits for kBendFrames.
constexpr double kBendPart = 0.33126, kBendArrived = 1e-4;
constexpr int kBendFrames = 64;
// A cycle start must lie this far back, so that the display finds the wave's way up after it.
constexpr double kOldEnough = 17;

}  // namespace

// ---- Before anything renders

void ZarvineDSP::BeginBlock(const EngineBlock& block) {
  blockStart += uint64_t(mFrames);
  mBendNext = std::max(mBendNext - mFrames, 0);
  mFrames = std::max(block.frames, 0);
  if (mFrames > blockCapacity) SetBlockCapacity(mFrames);
  if (block.tempo > 0) tempo = block.tempo;
  beatPosition = noteBeat = block.beatPosition;
  swing = block.swing;
  scaleRoot = block.scaleRoot;
  scale = block.scale;
  stepsDue = block.stepsDue;
  mRests = block.rests;
  FindSwitchedLfos();

  sample.TakeNewest();
  if (params.Whole(kSlotWaveform) == kWaveCustom) drawnWave.RefreshAudioTable();
  for (int l = 0; l < kLfos; ++l) {
    if (lfoUsedInside[l] || lfoLinkedOutside[l]) lfoShapes[l].RefreshAudioTable();
  }
  if (modulation.routesDirty) modulation.RebuildRoutes();
  mArpeggiatorDone = mHasArpModulation = false;
  soundsUntil = mAnalysed = 0;
  mSongTurn = {};
  ReleaseUnheldNotes(block.transportRunning);
}

// The song starts with the keys that are held, and without what still rings of others.
void ZarvineDSP::ReleaseUnheldNotes(bool running) {
  if (running == mTransportRunning) return;
  mTransportRunning = running;
  if (!running) {
    ForgetGlides();
    return;
  }
  arpeggiator.ResyncToTransport();
  for (LfoGenerator& lfo : lfos) lfo.holdFinished = false;
  if (!arpeggiator.IsSustainDown()) {
    for (Voice& voice : ActiveVoices()) {
      const bool held = voice.key >= 0 && notes.held[voice.key] && !voice.IsReleased();
      if (voice.GetBusy() && !held) voice.HandOffToTail();
    }
  }
  if (notes.heldCount == 0) {
    ForgetGlides();
    return;
  }
  for (size_t key = 0; key < kKeys; ++key) {
    if (!notes.held[key]) notes.lastPitch[key] = notes.glideFrom[key] = -1;
  }
}

void ZarvineDSP::ProcessArpeggiator() {
  if (mArpeggiatorDone) return;
  BeginArpeggiator();
  PlayArpeggiator(mFrames);
}

void ZarvineDSP::BeginArpeggiator() {
  if (!arp.on) return;
  FindArpModulation();
  arpeggiator.BeginBlock(mFrames, mSongTurn);
}

void ZarvineDSP::PlayArpeggiator(int last) {
  if (arp.on) arpeggiator.PlayTo(last);
  RestartLfos();
  mArpeggiatorDone = last == mFrames;
  if (mArpeggiatorDone) mLfoRestarts.EndBlock(mFrames);
}

void ZarvineDSP::EndBlock() {
  // Between notes, too: the next one begins with what the vocoder hears then.
  if (params.IsOn(kSlotOscOn)) AnalyseSidechain(mFrames);
  modulation.EndBlock(mFrames);
  // LFOs take their links up from where the last block ended.
  for (int m = 0; m < kMacros; ++m) {
    if (mMacroLanes[m]) modulation.macroModulation[m] = mMacroLanes[m][mFrames - 1];
  }
  notes.noteClock += mFrames;
  if (notes.noteClock >= kNoteClockEnd) {
    notes.noteClock -= kNoteClockEnd;
    for (int& time : notes.noteOnTime) time -= kNoteClockEnd;
    mChordGlide.Clear();
  }
}

// ---- Connections

void ZarvineDSP::ClearConnections() {
  for (auto& bank : sends) std::fill(std::begin(bank), std::end(bank), nullptr);
  for (StereoLane& tap : taps) tap = StereoLane();
  for (BlendInput& input : blendInputs)
    if (input.lanes) input = BlendInput();
}

void ZarvineDSP::SetSidechainInput(const double* left, const double* right) {
  sidechainLeft = left;
  sidechainRight = right;
}

void ZarvineDSP::SetMacroModulation(int macro, const double* lane, double blockValue) {
  mMacroLanes[macro] = lane;
  modulation.macroModulation[macro] = blockValue;
}

// ---- The render

VoiceControls::Values ZarvineDSP::ControlValues() const {
  VoiceControls::Values values;
  values.cutoff = params[kSlotCutoff];
  values.resonance = params[kSlotResonance];
  values.pulseWidth = params[kSlotPulseWidth];
  values.phase = params[kSlotPhase];
  for (int m = 0; m < kMacros; ++m) values.macro[m] = modulation.macro[m];
  values.pitchBend = modulation.pitchBend;
  values.modWheel = modulation.modWheel;
  values.breath = modulation.breath;
  values.volume = params[kSlotVolume];
  values.sustain = params[kSlotSustain];
  std::copy_n(mMacroLanes, kMacros, values.macroMotion);
  values.changes = std::span(modulation.playerChanges).subspan(modulation.played);
  return values;
}

void ZarvineDSP::RenderControls(int first) {
  mControls.Render(ControlValues(), sampleRate, first, mFrames);
}

bool ZarvineDSP::IsAnyVoiceBusy() const {
  const std::span<Voice> voices = ActiveVoices();
  return std::any_of(voices.begin(), voices.end(),
                     [](const Voice& voice) { return voice.GetBusy(); });
}

bool ZarvineDSP::HasNewNote() const { return queue.HasNoteOn() || arpeggiator.HasNewKey(); }

bool ZarvineDSP::HasWork() const {
  return AreVoicesActive() || !IsMidiQueueEmpty() || !arpeggiator.IsIdle() || dfmInput || amInput;
}

void ZarvineDSP::ProcessBlock(double** outputs) {
  BeginRender(outputs);
  for (int first = 0, last; first < mFrames; first = last) {
    last = TakeNotes(first);
    PlayNotes(outputs, first, last);
  }
  EndRender();
}

void ZarvineDSP::BeginRender(double** outputs) {
  mPlays = false;
  hearsSwitchedLfo = HearsSwitchedLfo();
  for (int c = 0; c < 2; ++c) std::fill_n(outputs[c], mFrames, 0.0);
  if (mFrames == 0 || (!params.IsOn(kSlotOscOn) && !AreVoicesActive())) return;

  ProcessArpeggiator();
  SumMacros();
  SumLfos(mFrames - 1);
  SumArpeggiator();
  UpdateSampleLoopWindow();
  if (!HasWork()) return;

  RenderControls(0);
  StartChordGlides();
  mPlays = AreVoicesActive() || !IsMidiQueueEmpty();
}

int ZarvineDSP::TakeNotes(int frame) { return mPlays ? TakeMessages(frame, mFrames) : mFrames; }

void ZarvineDSP::FindPartners(bool anew) {
  if (!lfoSources && !(anew && matchedSources)) return;
  for (Voice& voice : ActiveVoices()) {
    if (!voice.GetBusy()) continue;
    if (anew && matchedSources) voice.sourceLane = voice.SelectSourceLane();
    voice.FollowLfoPartners(anew);
  }
}

void ZarvineDSP::PlayLfosAhead(int first, int last) {
  if (!mPlays || first >= last) return;
  for (Voice& voice : ActiveVoices()) {
    if (voice.GetBusy()) voice.PlayLfosAhead(first, last - first);
  }
}

void ZarvineDSP::PlayNotes(double** outputs, int first, int last) {
  if (!mPlays) return;
  double* controls[2] = {mControls.VolumeLane(), mControls.SustainLane()};
  PlaySpan(controls, outputs, first, last);
}

void ZarvineDSP::EndRender() {
  if (!mPlays) return;
  EndSpans(mFrames);
  for (LfoGenerator& lfo : lfos) {
    if (lfo.retrigMode == kLfoRetrigPRate && !lfo.hold) lfo.phase = std::max(lfo.prevPhase, 0.0);
  }
  FindPitchClasses();
}

int ZarvineDSP::BeginSpan(int start, int frames) {
  // Notes take these LFOs up where they are now. They have played the whole block already; how far
  // they got stays in prevPhase.
  for (LfoGenerator& lfo : lfos) {
    if (lfo.retrigMode != kLfoRetrigPRate || lfo.hold) continue;
    const double phase = lfo.prevPhase - (mFrames - start) * lfo.Increment(sampleRate);
    lfo.phase = phase - std::floor(phase);
  }
  const bool turned = mSongTurn.frame >= 0 && start >= mSongTurn.frame;
  const double from = turned ? mSongTurn.beat : beatPosition;
  noteBeat = from + (start - (turned ? mSongTurn.frame : 0)) * tempo / 60 / sampleRate;

  modulation.GoTo(start);
  const bool isMoved = IsMovedByArpeggiator();
  if (isMoved || arpeggiator.HasJoinedSteps()) {
    frames = std::min(frames, arpeggiator.TakeOutputs(start) - start);
    if (isMoved) SumArpeggiator();
  }
  if (queue.IsDue(start)) {  // for notes that start
    mNotesBegin = true;
    for (int m = 0; m < kMacros; ++m) {
      if (mMacroLanes[m]) modulation.macroModulation[m] = mMacroLanes[m][start];
    }
    SumMacros();
    SumLfos(start);
    if (!IsAnyVoiceBusy()) {  // sound begins with the knobs where they are
      ResetModSmoothing();
      RenderControls(start);
    }
  }
  return FollowPitchBend(start, frames);
}

// A bend begins at its own frame and goes on in steps, whatever the buffer's size.
int ZarvineDSP::FollowPitchBend(int start, int frames) {
  double& bend = modulation.appliedPitchBend;
  const double goal = modulation.pitchBend;
  if (bend != goal && start >= mBendNext) {
    const bool heard = IsAnyVoiceBusy();
    const double way = goal - bend;
    bend = heard && std::abs(way) > kBendArrived ? bend + way * kBendPart : goal;
    mBendNext = heard ? start + kBendFrames : start;
  }
  return mBendNext > start ? std::min(frames, mBendNext - start) : frames;
}

void ZarvineDSP::RenderSpan(double** inputs, double** outputs, int start, int frames) {
  AnalyseSidechain(start + frames);
  RenderVoices(ActiveVoices(), inputs, outputs, start, frames);
}

// Hears the sidechain up to this frame. The vocoder's bands follow the newest voice from the frame
// in which notes begin.
void ZarvineDSP::AnalyseSidechain(int last) {
  if (last <= mAnalysed || !params.IsOn(kSlotVocoder) || !sidechainLeft || !sidechainRight) return;
  int key = -1;
  if (std::exchange(mNotesBegin, false)) {
    for (const Voice& voice : ActiveVoices()) {
      if (voice.GetBusy() && voice.lastKey >= 0) key = voice.lastKey;
    }
  }
  mVocoder.Process({sidechainLeft, sidechainRight}, mAnalysed, last - mAnalysed, params, key,
                   sampleRate, vocoderEnvelopes);
  mAnalysed = last;
}

void ZarvineDSP::StartChordGlides() {
  const bool glides =
      params.IsOn(kSlotSmartGlide) && !params.IsOn(kSlotLegato) && params[kSlotGlissando] > 0.001;
  if (glides) mChordGlide.FindStarts(notes, tuning);
}

void ZarvineDSP::FindPitchClasses() {
  int classes = 0;
  for (const Voice& voice : ActiveVoices()) {
    if (voice.GetBusy() && voice.pitchClass >= 0) classes |= 1 << voice.pitchClass;
  }
  mSoundingPitchClasses = classes;
  // Who shows the playhead goes on with another voice.
  const std::span<Voice> voices = ActiveVoices();
  const auto sounds = [](const Voice& voice) { return voice.IsSounding(); };
  if (sampleVoice >= 0 && sampleVoice < int(voices.size()) && sounds(voices[size_t(sampleVoice)])) {
    return;
  }
  const auto next = std::find_if(voices.begin(), voices.end(), sounds);
  if (next != voices.end()) sampleVoice = int(next - voices.begin());
}

// ---- For the plug-in and the editor

bool ZarvineDSP::IsVoiceSoundingForKey(int key) const {
  for (const Voice& voice : ActiveVoices()) {
    if (voice.lastKey == key && voice.IsSounding()) return true;
  }
  return false;
}

std::optional<float> ZarvineDSP::SoundingSamplePlace() const {
  const float place = samplePlayhead;
  const bool sounds = place >= 0 && place < 1 && mSoundingPitchClasses != 0;
  return sounds ? std::optional(place) : std::nullopt;
}

std::pair<double, double> ZarvineDSP::GetWaveformSyncPoints() {
  const double end = double(blockStart + uint64_t(mFrames));
  std::pair<double, double> ages{-1, -1};
  const auto show = [&](int voiceIndex, bool released) {
    if (voiceIndex < 0 || voiceIndex >= activeVoices) return false;
    const Voice& voice = (*mVoices)[voiceIndex];
    const CycleMarks& marks = voice.Cycles();
    if (voice.IsReleased() != released || marks.nextFrame <= blockStart) return false;
    ages = {-1, -1};
    for (int i = 0; i < marks.count && ages.second < 0; ++i) {
      const double age = end - marks.Newest(i);
      if (age < kOldEnough) continue;
      (ages.first < 0 ? ages.first : ages.second) = age;
    }
    if (ages.first < 0) return false;
    mTrackedVoice = voiceIndex;
    return true;
  };
  if (trackWaveform && params.IsOn(kSlotOscOn)) {
    for (bool released : {false, true}) {
      if (show(mTrackedVoice, released)) return ages;
      for (int i = 0; i < activeVoices; ++i) {
        if (show(i, released)) return ages;
      }
    }
  }
  mTrackedVoice = -1;
  return {-1, -1};
}

}  // namespace zarvine
