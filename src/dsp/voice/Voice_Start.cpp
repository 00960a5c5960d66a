// How a voice starts a note, lets it go and falls silent.
#include <algorithm>
#include <cmath>

#include "dsp/KeyPitch.h"
#include "dsp/voice/Voice.h"

namespace zarvine {

void Voice::Trigger(double level, bool) {
  mWaves.cycleMarks.Clear();
  mVelocityTarget = level;

  NoteStart note;
  note.linked = TakeLinkedNoteInfo();
  TakeArpNoteInfo();
  FindStartPitch(note);
  FindTies(note);
  const int lane = ChooseLane(note);
  StopReleasedNotesOfKey(note);

  const bool sounding =
      closingFadeCount >= 0 &&
      (gainEnvelope.stage != kEnvelopeIdle || amplitudeLevel > 1e-4 ||
       std::abs(mOutputEnd.current.left) > 1e-4 || std::abs(mOutputEnd.current.right) > 1e-4);
  const bool mayContinue =
      (state.params.IsOn(kSlotLegato) && note.tied) || (state.activeVoices == 1 && note.strongTie);
  note.continues = mayContinue && sounding && !IsReleased();
  if (!note.continues) {
    if (sounding && mHasSounded) LeaveTail(lane);
    inputs[iplug::kVoicePitchBend].Clear();
    inputs[iplug::kVoicePressure].Clear();
    inputs[iplug::kVoiceTimbre].Clear();
  }
  if (!note.continues || laneKey < 0) laneKey = lane;

  arpNoteOffsetInUse = arpNoteOffset;
  mKeytrack = key / 127.0;
  StartLfos();
  if (!note.continues) StartSample();
  closingFadeCount = 0;
  if (note.continues)
    ContinueLegato(note);
  else
    StartAfresh(note);

  lastTriggeredKey = key;
  state.notes.newest = this;
  if (note.linked.present && IsKey(key)) state.notes.lastPitch[key] = targetFrequency;
}

void Voice::TakeArpNoteInfo() {
  arpNoteOffset = state.arp.noteOffset;
  arpPhraseId = 0;
  ArpNoteInfo info;
  if (!state.arp.on || !IsKey(key) || !state.arp.keyNoteInfo[key].Pop(info)) return;
  arpNoteOffset = info.noteOffset;
  if (info.phraseId != 0) {  // a new phrase cuts the notes of the one before
    for (Voice& voice : state.ActiveVoices())
      if (&voice != this && voice.arpPhraseId != 0 && voice.arpPhraseId != info.phraseId &&
          voice.closingFadeCount != -1)
        voice.HandOffToTail();
  }
  arpPhraseId = info.phraseId;
}

void Voice::FindStartPitch(NoteStart& note) {
  const int arpKeys = state.arp.on ? int(std::lround(arpNoteOffset)) : 0;
  note.key = SnapKey(state, key + arpKeys);
  pitchClass = PitchClass(note.key);
  note.semitones = note.key + TuningOffset(state, note.key) + PitchBend();
  targetFrequency = SemitonesToHz(state, note.semitones);
}

void Voice::FindTies(NoteStart& note) {
  NoteTables& notes = state.notes;
  note.strongTie = note.linked.tie;
  const int now = notes.noteClock + state.modulation.now;
  note.followsOther = notes.FollowsOther(key, now, state.sampleRate);
  if (!note.strongTie && IsKey(key)) {
    bool& pending = notes.pendingTie[key];
    KeyArrival arrival;
    if (notes.arrivals[key].Pop(arrival)) {
      note.tied = arrival.tied;
      note.followsOther = arrival.followsOther;
    } else {
      note.strongTie = pending && notes.held[key];
      note.tied = state.arp.on || (state.params.IsOn(kSlotLegato) && notes.AnotherKeyHeld(key));
      pending = false;
    }
  }
  note.tied = note.linked.present ? note.linked.glide : note.tied || note.strongTie;
}

int Voice::ChooseLane(const NoteStart& note) {
  NoteTables& notes = state.notes;
  int lane = -1;
  if (note.strongTie) {
    lane = laneKey;
  } else if (IsKey(key)) {
    int8_t queued = -1;
    if (notes.laneQueue[key].Pop(queued))
      lane = queued;
    else if (!state.arp.on)
      lane = notes.lane[key];
  }
  if (lane < 0) {
    lane = notes.nextLane;
    notes.nextLane = (lane + 1) % kKeys;
  }
  return lane;
}

// A key struck again at once replaces its own release, so that it doesn't pile up.
void Voice::StopReleasedNotesOfKey(const NoteStart& note) {
  if (state.arp.on || (state.legatoAllocator && !note.tied)) return;
  if (state.params[kSlotAttack] > 0.001 || !IsKey(key)) return;
  for (Voice& voice : state.ActiveVoices())
    if (&voice != this && voice.lastKey == key && voice.IsReleased() &&
        voice.closingFadeCount != -1 && voice.IsSounding())
      voice.HandOffToTail();
}

void Voice::ContinueLegato(const NoteStart& note) {
  if (IsKey(key)) {
    state.notes.voice[key] = this;  // released notes of the key make way for it from this frame on
    currentKey = key;               // and its modulators are heard
  }
  for (int l = 0; l < kLfos; ++l)
    mJumps |= state.lfoUsedInside[l] && (!lfos[l].FollowsSong() || lfos[l].envAmount > 0);
  mSends.ContinueNote();
  glidePending = true;
  if (currentFrequency <= 0) currentFrequency = targetFrequency;
  if (note.linked.glide && note.linked.glideFrom > 0) currentFrequency = note.linked.glideFrom;
  glideStartFrequency = currentFrequency;
  if (state.params[kSlotGlissando] <= 0.001 && !state.params.IsOn(kSlotAlwaysGlide))
    mGlideHold = int(state.sampleRate * 0.003);
}

void Voice::StartAfresh(const NoteStart& note) {
  mVelocity.value = mVelocityTarget;
  mCarrierReady = false;
  gainEnvelope.StartNote();
  ReleaseKey();
  if (IsKey(key)) state.notes.voice[key] = this;
  currentKey = IsKey(key) ? key : currentKey;
  mFlipFlop = state.modulation.flipFlop;
  amplitudeLevel = 0;
  ResetSound();

  mHasSteps = false;
  mRiseLeft = 0;
  mCrossfadeCount = 0;
  if (!state.params.IsOn(kSlotRetrigger) && !IsFedByRetrigger()) {
    mCrossfadeCount = std::max(1, int(std::ceil(state.sampleRate * 0.00025)));
    mCrossfadeStep = 1.0 / mCrossfadeCount;
  }
  mCrossfadePosition = 0;
  const double phase = GetModulatedValue(kSlotPhase, state.params[kSlotPhase]);
  mWaves.StartNote(state, {key, note.key, note.semitones, phase});
  StartGlide(note);
}

void Voice::StartSample() {
  // Switched to the sample later, the note starts it anew.
  if (state.params.Whole(kSlotWaveform) != kWaveSample) return mSample.Silence();
  const auto value = [&](int slot) { return GetModulatedValue(slot, state.params[slot]); };
  const double shift = value(kSlotLoopShift);
  mSample.StartNote(
      state, {value(kSlotPhase), shift + value(kSlotLoopStart), shift + value(kSlotLoopEnd)});
}

// Whether an oscillator that this one hears, directly or through others, restarts its wave with
// every note: a fade-in here would then soften its attack.
bool Voice::IsFedByRetrigger() const {
  if (!state.others) return false;
  unsigned seen = 1u << state.index, next = seen;
  while (next) {
    unsigned found = 0;
    for (int i = 0; i < kOscillators; ++i) {
      if (!(next >> i & 1)) continue;
      for (int source = 0; source < kOscillators; ++source)
        if (state.others[i]->routedSource[source]) found |= 1u << source;
    }
    next = 0;
    for (int i = 0; i < kOscillators; ++i) {
      if (!(found & ~seen & 1u << i)) continue;
      const SlotValues& params = state.others[i]->params;
      if (!params.IsOn(kSlotOscOn)) continue;
      if (params.IsOn(kSlotRetrigger)) return true;
      next |= 1u << i;
    }
    seen |= found;
  }
  return false;
}

void Voice::Release() {
  if (closingFadeCount == -1) return;  // only a tail still sounds; its envelope would never end
  mFilter.Release();
  for (LfoGenerator& lfo : lfos) lfo.envelope.StartRelease();
  gainEnvelope.StartRelease();
}

// Notes that are still held go on, such as those of the arrangement. An arpeggiator without keys
// ends its step's notes only now.
void Voice::EndRelease() {
  if (IsReleased() || (state.arp.on && state.arp.heldCount == 0)) HandOffToTail();
}

void Voice::ReleaseKey() {
  if (IsKey(currentKey) && state.notes.voice[currentKey] == this)
    state.notes.voice[currentKey] = nullptr;
}

// What any note leaves behind in the signal path, and the smoothed controls, which take their first
// value of the next note as it is.
void Voice::ResetSound() {
  mHasSounded = mStereo = false;
  mOutputEnd = {};
  mInputs.StartNote();
  mFilter.StartNote();
  mDistortion.Reset(state.params, state.sampleRate);
  mCrusher.Reset();
  mPan.StartNote();
  for (DcBlocker& blocker : mDcBlockers) blocker.Clear();
  mSends.StartNote();
  mVolume.Reset();
  mSensitivity.Reset();
}

void Voice::HandOffToTail() {
  if (closingFadeCount == -1) return;  // done already
  if (mHasSounded) LeaveTail(-1);
  Free();
}

// Nothing plays any more, but tails may still fade.
void Voice::Free() {
  ReleaseKey();
  gainEnvelope.Reset();
  mFilter.Silence();
  key = lastKey = currentKey = rampKey = laneKey = pitchClass = -1;
  amplitudeLevel = 0;
  closingFadeCount = -1;
  mCrossfadeCount = 0;
}

void Voice::HardReset() {
  if (mTails > 0)
    for (NoteTail& tail : state.tails)
      if (tail.owner == this) tail = {};
  mTails = 0;
  mDeclick = {};
  for (int input : {iplug::kVoicePitchBend, iplug::kVoicePressure, iplug::kVoiceTimbre})
    inputs[input].Clear();
  lastTriggeredKey = -1;
  for (LfoGenerator& lfo : lfos) lfo.envelope.Reset();

  targetFrequency = 440;
  currentFrequency = -1;
  glideStartFrequency = 0;
  glidePending = false;
  mGlideHold = 0;
  arpNoteOffset = arpNoteOffsetInUse = 0;
  arpPhraseId = 0;
  mKeytrack = 0;
  ResetSound();
  Free();
  mCrusher = {};  // its dice, too
  mWaves.Silence();
  mSample.Silence();
}

}  // namespace zarvine
