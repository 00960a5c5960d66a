#include "songedit/SeqRecorder.h"

#include <algorithm>

#include "framework/core/Clock.h"
#include "persistence/PanelState.h"
#include "plugin/HeldKeys.h"
#include "plugin/Metronome.h"
#include "plugin/RecordedMidi.h"
#include "plugin/Transport.h"
#include "plugin/Zarvine.h"
#include "songedit/ArrangementEditor.h"

namespace zarvine {

namespace {

constexpr float kLeastJumpBack = 0.2f;  // beats: the loop began again
constexpr int kAllOscillators = (1 << kGlobalTrack) - 1;
constexpr int kTicksOfChord = 3;  // 40 to 60 ms: no hand presses all keys at once

}  // namespace

SeqRecorder::SeqRecorder(ArrangementEditor& edit) : mEdit(edit) { recordingItem.fill(-1); }

// ---- Commands

void SeqRecorder::PressRecord() {
  if (mEdit.recording) return EndAllTakes();
  if (mEdit.preCountPending) return StopRecording();
  mEdit.CloseNoteEditor();
  const bool countsIn = mEdit.plugin.metronome.preCountEnabled && !IsTransportRunning();
  countsIn ? StartPreCount() : StartRecording();
}

void SeqRecorder::StartRecording() {
  if (!mEdit.BeforeEdit()) return;
  ChooseTracks();
  Begin();
}

void SeqRecorder::StartPreCount() {
  if (!mEdit.BeforeEdit()) return;
  ChooseTracks();
  mEdit.CommitProject();
  mEdit.transport.ApplyPlayRange();
  mEdit.transport.playsForRecording = true;
  mEdit.preCountPending = true;
  SyncRecordArmToPlugin();
  mEdit.plugin.StartCountIn(mEdit.transport.StartBeat());
  mEdit.TellWindow();
}

// The selected items tell which tracks record, and so do armed tracks.
void SeqRecorder::ChooseTracks() {
  mEdit.stepRecording = false;
  int mask = 0;
  for (const ItemRef& item : mEdit.selectedItems) {
    if (SeqModel::IsOscTrack(item.track)) mask |= 1 << item.track;
  }
  if (SeqModel::IsOscTrack(mEdit.activeTrack)) mask |= 1 << mEdit.activeTrack;
  const bool isWanted = !mEdit.selectedItems.empty() || mEdit.selectedTrackMask == 0;
  if (mask && isWanted) mEdit.selectedTrackMask = mEdit.links.Closure(mask);
  mEdit.selectedTrackMask |= ArmedTrackMask();
}

void SeqRecorder::Begin() {
  recordingItem.fill(-1);
  recordingChanged = false;
  mEdit.recording = true;
  mEdit.plugin.SetSequencerRecording(true);
  SyncRecordArmToPlugin();
  if (!IsTransportRunning()) {
    mEdit.CommitProject();
    mEdit.transport.playsForRecording = true;
    mEdit.transport.Start();
  }
  mLastCursor = mEdit.cursorBeat;
  {
    std::lock_guard lock(mEdit.plugin.engineMutex);
    mEdit.plugin.heldKeys.RecordAgain();
  }
  mEdit.TellWindow();
}

void SeqRecorder::StopRecording(bool withSong) {
  ClearPendingRecording();
  FinishRecording();
  if (mEdit.recording) {
    mEdit.plugin.SetSequencerRecording(false);
    // The end of what was sung takes a moment to come in.
    if (withSong) mEdit.plugin.SetSequencerPlaying(false, mEdit.locateBeat);
    mEdit.CollectMicRecordings();
    mEdit.recording = false;
    SyncRecordArmToPlugin();
    mEdit.TellWindow();
  }
  mEdit.EndRecordedStep();
}

void SeqRecorder::EndTake() {
  if (mEdit.recording) {
    mGoesOn |= IsAnythingArmed();
    DrainRecordedEvents();
    mCutNotes = heldRecordNotes;
  }
  StopRecording();
}

// The song plays on. Tracks whose "R" stayed lit would keep knobs then, but no keys.
void SeqRecorder::EndAllTakes() {
  StopRecording();
  auto& armed = mEdit.plugin.panels.trackRecordArm;
  std::fill_n(armed.begin(), size_t(kGlobalTrack), false);
  mEdit.plugin.requests.Ask(kRedrawAll);
  SyncRecordArmToPlugin();
}

void SeqRecorder::ToggleStepRecording() {
  const bool on = !mEdit.stepRecording;
  if (on) {
    EndTake();
    if (mEdit.noteEditorOpen) {
      if (mEdit.noteCursor < 0 || mEdit.noteCursor > mEdit.ShownLength()) mEdit.noteCursor = 0;
      mEdit.stepCursor = mEdit.noteCursor;
    } else {
      mEdit.stepCursor = mEdit.GridBeatAt(mEdit.cursorBeat);
    }
  }
  mEdit.stepRecording = on;
  mEdit.TellWindow();
}

// ---- Tracks that record

bool SeqRecorder::IsAnythingArmed() const {
  const auto& armed = mEdit.plugin.panels.trackRecordArm;
  return std::find(armed.begin(), armed.end(), true) != armed.end();
}

bool SeqRecorder::IsTransportRunning() const {
  return mEdit.playing || mEdit.plugin.transport.playing;
}

int SeqRecorder::ArmedTrackMask() const {
  int mask = 0;
  for (int t = 0; t < kGlobalTrack; ++t) mask |= mEdit.IsArmed(t) << t;
  mask = mEdit.links.Closure(mask);
  return mEdit.recording ? mask | mEdit.selectedTrackMask : mask;
}

void SeqRecorder::UpdateRecordingState() {
  const int armed = ArmedTrackMask();
  if (armed == 0 || !IsAnythingArmed()) {
    StopRecording();
    SyncRecordArmToPlugin();
  } else if (mEdit.recording) {
    SyncRecordArmToPlugin();
  } else {
    if (!mEdit.BeforeEdit()) return;
    mEdit.selectedTrackMask = armed;
    Begin();
  }
  mEdit.TellWindow();
}

// Keys that are held end there.
void SeqRecorder::EndTrackRecording(int track) {
  EndMoves(kNoTarget);
  if (!mEdit.recording || !SeqModel::IsOscTrack(track)) return;
  DrainRecordedEvents();
  for (HeldNote& note : heldRecordNotes) {
    HeldNote own = note;
    own.trackMask &= 1 << track;
    if (!own.trackMask) continue;
    note.trackMask &= ~own.trackMask;
    FinishRecordedNote(own, std::min<double>(mEdit.plugin.transport.beatClock, own.lastBeat));
  }
}

void SeqRecorder::SyncRecordArmToPlugin() {
  int wheels = 0;
  for (int t = 0; t <= kGlobalTrack; ++t) wheels |= mEdit.IsArmed(t) << t;
  mEdit.plugin.recordedMidi.armedTracks = wheels;
  const int armed = ArmedTrackMask();
  if (armed > 0 && (mEdit.recording || (wheels && IsTransportRunning()))) {
    mEdit.selectedTrackMask = armed;
  } else if (!mEdit.visible) {
    return SetRecordTracks(-1, -1);
  }
  // A clip or global automation leaves the keyboard alone: all that is heard is recorded then.
  const bool records = mEdit.recording || mEdit.preCountPending;
  int selected = mEdit.selectedTrackMask;
  for (int t = 0; t < kGlobalTrack && records && mEdit.selectedTrackMask == 0; ++t) {
    selected |= (mEdit.plugin.ParamValue(ParamIndex::Block(t, kSlotOscOn)) >= 0.5) << t;
  }
  const int recorded = mEdit.links.ArpLeaders(mEdit.links.Closure(selected));
  const int playing =
      mEdit.selectedTrackMask != 0 ? mEdit.links.ArpFollowers(recorded) : kAllOscillators;
  SetRecordTracks(playing, recorded);
}

bool SeqRecorder::BeforeSelection() {
  if (!mEdit.recording) return mEdit.BeforeEdit();
  EndMoves(kNoTarget);
  editedItems.clear();
  mEdit.preview.Release();
  return true;
}

void SeqRecorder::FollowSelection() {
  const int before = mEdit.plugin.recordedMidi.noteTracks;
  SyncRecordArmToPlugin();
  const int left = before & ~mEdit.plugin.recordedMidi.noteTracks;
  for (int t = 0; t < kGlobalTrack && mEdit.recording; ++t) {
    if (left >> t & 1) EndTrackRecording(t);
  }
}

void SeqRecorder::SetRecordTracks(int playing, int recorded) {
  Zarvine& plugin = mEdit.plugin;
  const bool isNew =
      plugin.heldKeys.RecordTracks() != playing || plugin.recordedMidi.noteTracks != recorded;
  if (isNew) plugin.SetRecordTrackMask(playing, recorded);  // takes the engine lock
}

// ---- Around edits, play and stop

void SeqRecorder::FinalizeRecording() {
  FinishRecording();
  mEdit.EndRecordedStep();
}

void SeqRecorder::FinishRecording() {
  DrainRecordedEvents();
  TakeSteps();
  if (mEdit.recording) {
    FinishAllNotes(mEdit.plugin.transport.beatClock);
    RoundItems();
    SendNotes();
  }
  EndMoves(kNoTarget);
  editedItems.clear();
}

// The next ones go to new items.
void SeqRecorder::SendNotes() {
  recordingItem.fill(-1);
  if (!std::exchange(recordingChanged, false)) return;
  mEdit.links.MergeLinkedTrackItems();
  mEdit.CommitRecorded(true);
  KeepSoFar();
  mEdit.TellWindow();
}

void SeqRecorder::KeepSoFar() {
  mKeeps = mEdit.KeepRecordedSoFar(HasUnsentNotes());
  mKeptTime = iplug::Now();
}

void SeqRecorder::ClearPendingRecording() {
  if (!std::exchange(mEdit.preCountPending, false)) return;
  mEdit.plugin.StopCountIn();
  heldRecordNotes.clear();
  mEdit.TellWindow();
}

void SeqRecorder::Reset() {
  if (std::exchange(mEdit.preCountPending, false)) mEdit.plugin.StopCountIn();
  if (std::exchange(mEdit.recording, false)) mEdit.plugin.SetSequencerRecording(false);
  heldRecordNotes.clear();
  mCutNotes.clear();
  mStepKeys.clear();
  mHands.clear();
  editedItems.clear();
  recordingItem.fill(-1);
  recordingChanged = automationChanged = false;
  KeepSoFar();
}

// ---- At every tick

void SeqRecorder::Tick() {
  if (std::exchange(mGoesOn, false) && IsTransportRunning()) UpdateRecordingState();
  FollowCountIn();
  if (mEdit.recording && mEdit.selectedTrackMask == 0)
    SyncRecordArmToPlugin();  // of all that is on
  const Transport& transport = mEdit.plugin.transport;
  const bool isRecording = mEdit.recording && mEdit.playing;
  const bool jumped = mWillJump && transport.queuedJump < 0;  // the clock began anew
  const bool isNextRound = mEdit.cursorBeat < mLastCursor - kLeastJumpBack;
  if (isRecording && isNextRound && !jumped) FillRound();
  DrainRecordedEvents();
  mCutNotes.clear();
  FollowHands(jumped);
  mStepTicks = mStepKeys.empty() ? 0 : mStepTicks + 1;
  if (!mEdit.stepRecording || mStepTicks >= kTicksOfChord) TakeSteps();
  if (isRecording) {
    jumped ? FinishAllNotes(mLastClock) : FinishNotesAtLoopEnd();
    if (isNextRound) {  // each one is a step
      SendNotes();
      SendAutomation();
      mEdit.EndRecordedStep();
    }
    GrowToCursor();
  }
  mLastCursor = mEdit.cursorBeat;
  mLastClock = transport.beatClock;
  mLastRange = mEdit.PlayedRange();
  mWillJump = transport.queuedJump >= 0;
  SendAutomation();
  constexpr int64_t kKeepPeriod = 500'000'000;  // ns
  if ((mEdit.recording || mKeeps) && iplug::Now() - mKeptTime >= kKeepPeriod) KeepSoFar();
}

// The instrument has begun to play and to record by itself, at the very frame.
void SeqRecorder::FollowCountIn() {
  if (!mEdit.preCountPending || !mEdit.plugin.metronome.preCountFinished.exchange(false)) return;
  mEdit.preCountPending = false;
  mEdit.recording = true;
  recordingChanged = false;
  recordingItem.fill(-1);
  mLastCursor = 0;
  SyncRecordArmToPlugin();
  for (const HeldNote& note : heldRecordNotes) WriteNote(note, note.ShortestLength());
  mEdit.transport.Follow();
  mEdit.TellWindow();
}

}  // namespace zarvine
