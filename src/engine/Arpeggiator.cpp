/*
 * Turns held keys into the notes of an arpeggio for one oscillator. Input is queued in order of
 * time; handling it changes the held pattern and marks restarts as pending. PlayStep draws a
 * step's random offsets and queues its note-ons and note-offs, while lane, pitch offset and phrase
 * wait per key for the voice that takes the note. The values of the steps are kept as a list of
 * changes within the block, which TakeOutputs applies up to a given frame. An arpeggiator can
 * follow another one, its root, and copy its settings and position, but its held and sounding
 * notes stay its own.
 */
#include "engine/Arpeggiator.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>

#include "dsp/voice/Voice.h"
#include "engine/MidiControllers.h"

namespace zarvine {

using iplug::IMidiMsg;

namespace {

bool IsWithin(int step) { return step >= 0 && step < kArpSteps; }

}  // namespace

Arpeggiator::Arpeggiator(OscillatorState& oscillator, MidiEventQueue& notesOut,
                         LfoRestarts& lfoRestarts)
    : state(oscillator), queue(notesOut), restarts(lfoRestarts) {
  mInput.reserve(1024);
  mFollowers.reserve(kOscillators);
}

void Arpeggiator::ReserveBuffers(int frames) {
  mStepOutput.assign(size_t(frames), 0.0);
  stepTriggerLane.assign(size_t(frames), 0.0);
}

// ---- The player's notes

void Arpeggiator::QueueInput(const IMidiMsg& message, bool sequenced, bool keepPattern) {
  if (!state.arp.on) return;
  // The place after all messages of the same offset, so that a note-off and a note-on at one frame
  // keep the order in which they came.
  const auto later = std::upper_bound(
      mInput.begin(), mInput.end(), message.offset,
      [](int offset, const Input& input) { return offset < input.message.offset; });
  mInput.insert(later, {message, sequenced, keepPattern});
}

void Arpeggiator::Handle(const Input& input) {
  const IMidiMsg& message = input.message;
  if (message.IsNoteOn()) {
    HandleNoteOn(input);
  } else if (message.IsNoteOff()) {
    // While the pedal is down, a released key stays in the pattern and is only noted for
    // SetSustain to let go later.
    if (mSustainDown) {
      mSustainReleased.Add(message.data1);
    } else {
      mPattern.LetGo(message.data1);
    }
  } else if (message.Kind() == IMidiMsg::kController && message.data1 == kSustainPedal) {
    SetSustain(IsPedalDown(message.data2));
    // SetSustain reports the change of notes itself when the pedal comes up.
    return;
  } else {
    return;
  }
  NotesChanged(input.keepPattern);
}

void Arpeggiator::HandleNoteOn(const Input& input) {
  Position& at = mPosition;
  // Tested before Hold adds the key: only the first key after silence begins a phrase. Sequenced
  // phrases get a new number, by which voices cut the notes of the phrase before; played ones get
  // 0, which cuts nothing.
  if (mPattern.IsEmpty()) {
    mPhraseId = input.sequenced ? ++mPhraseCounter : 0;
    if (settings.clockMode == kArpTransport && !input.keepPattern && !settings.keyStep) {
      at.restartPending = true;
    }
  }
  // A key struck again under the pedal is really held now. Left in this list, it would fall silent
  // when the pedal comes up.
  mSustainReleased.Remove(input.message.data1);
  mPattern.Hold(input.message.data1, input.message.data2);
  if (input.keepPattern) return;
  if (settings.keyStep) {
    at.stepResetPending = false;
    at.restartPending = true;
    at.stepPhase = 0;
  } else if (settings.clockMode == kArpStepReset) {
    at.stepResetPending = true;
    at.restartPending = false;
  } else if (settings.clockMode == kArpKeyReset) {
    at.stepResetPending = false;
    at.restartPending = true;
    at.stepOffset = at.step = 0;
    at.stepPhase = 0;
    mStepSet = true;
    mPattern.position = 0;
    mPattern.ResetPosition(settings.type);
  }
}

void Arpeggiator::SetSustain(bool down) {
  mSustainDown = down;
  if (down) return;
  for (int key : mSustainReleased) mPattern.LetGo(key);
  mSustainReleased.Clear();
  NotesChanged(false);
}

void Arpeggiator::NotesChanged(bool keepPattern) {
  const int position = mPattern.position;
  mPattern.Rebuild(settings.type);
  // With keepPattern the position keeps its number, whichever note is there now. It may then lie
  // past the last note, which PlayStep corrects.
  if (keepPattern) mPattern.position = position;
  if (mPattern.IsEmpty()) mPosition.restartPending = mPosition.stepResetPending = false;
  PublishNotes();
}

// ---- A step's notes

void Arpeggiator::DrawVariations() {
  // The amounts come from the root, the dice from its own position. As followers copy that
  // position with the dice in it, they draw the same numbers. An amount of 0.001 or less draws
  // nothing and so leaves the series where it is.
  Position& at = mPosition;
  const auto draw = [&](double amount, double range) {  // -range..range
    return amount > 0.001 ? (2 * at.random.Draw() - 1) * std::min(amount, 1.0) * range : 0;
  };
  const ArpMotion& by = *mRoot;
  at.noteRandomOffset = std::round(draw(by.noteRandom + by.noteRandomMod, 12));
  at.lengthRandomOffset = draw(by.lengthRandom + by.lengthRandomMod, 0.5);
  at.velocityRandomOffset = draw(by.velocityRandom + by.velocityRandomMod, 0.5);
  // At full amount the sum runs from -4 to 6; the lower limit keeps the speed above zero.
  at.speedScale = std::max(1 + draw(by.speedRandom + by.speedRandomMod, 5), 0.05);
}

// Each note-on needs exactly one entry in both queues of its key, since the voice takes one from
// each as it starts. They are pushed before the message is queued, so that they are there when it
// arrives.
void Arpeggiator::StartNote(const ArpPattern::Note& note, int lane, int velocity, int offset) {
  const size_t key = size_t(note.key);
  state.notes.laneQueue[key].Push(int8_t(lane % kKeys));
  state.arp.keyNoteInfo[key].Push({state.arp.noteOffset, mPhraseId});
  queue.Add(IMidiMsg::Make(IMidiMsg::kNoteOn, 0, note.key, velocity, offset));
  mPosition.sounding.Add(note.key);
}

// The notes of a chord take lanes of their own, so that other oscillators tell them apart; but one
// lane where this oscillator sends to others that don't play chords.
bool Arpeggiator::SpreadsChords() const {
  // A mask of the target oscillators without this one's own bit. One target that plays chords is
  // enough to spread them, and so is having no target at all.
  const int targets = state.params.Whole(kSlotSendTo) & ~(1 << state.index);
  if (targets == 0 || !state.others) return targets == 0;
  for (int k = 0; k < kOscillators; ++k) {
    const OscillatorState& other = *state.others[k];
    const bool playsChords = other.params.IsOn(kSlotOscOn) && other.arp.on && other.arp.playsChords;
    if ((targets >> k & 1) && playsChords) return true;
  }
  return false;
}

void Arpeggiator::PlayStep(const Span& span, int offset, bool releasePrevious) {
  Position& at = mPosition;
  Modulation& modulation = state.modulation;
  // The sign flips and the offsets are drawn before the checks for keys and rests, so both also go
  // on through steps that play nothing.
  modulation.Play(kSharedFlipFlop, -modulation.PlayerValue(kSharedFlipFlop, offset), offset);
  DrawVariations();
  SetStep(span, at.step);
  if (mPattern.IsEmpty()) return;
  if (mPattern.position >= mPattern.Count()) mPattern.position = 0;

  const int step = at.step % span.steps;
  // A gate this small makes the step a rest: it ends what sounds and starts nothing.
  if (settings.stepGate[step] <= 0.001) {  // a rest
    ReleaseNotes(offset);
    return;
  }
  if (span.type == kArpPoly) {
    if (releasePrevious) PlayChord(step, offset);
  } else if (releasePrevious) {
    PlayNote(step, offset);
  } else {  // joined to the last step: the same notes, at the new step's pitch
    // PublishOutputs puts this mark into the list of outputs, and TakeOutputs then gives the new
    // pitch offset to the voices that are still held.
    mStepJoins = true;
  }
}

int Arpeggiator::VelocityOf(const ArpPattern::Note& note, int step) const {
  const int varied = int(128 * mPosition.velocityRandomOffset);
  // The step scales the velocity, then the random part is added: 100 * 0.5 + 128 * 0.25 = 82. The
  // lower limit is 1 because a MIDI note-on with velocity 0 means a note-off.
  return std::clamp(int(note.velocity * settings.stepVelocity[step]) + varied, 1, 127);
}

void Arpeggiator::PlayChord(int step, int offset) {
  ReleaseNotes(offset);
  const bool spread = SpreadsChords();
  for (int i = 0; i < mPattern.Count(); ++i) {
    // A chord of three notes at step 2 takes lanes 16, 17 and 18 if it is spread, otherwise 16 for
    // all.
    StartNote(mPattern[i], 8 * step + (spread ? i : 0), VelocityOf(mPattern[i], step), offset);
  }
}

void Arpeggiator::PlayNote(int step, int offset) {
  restarts.NoteOn(state.lfos, offset);
  const ArpPattern::Note& note = mPattern.Current();
  if (!IsLegato()) ReleaseNotes(offset);
  // Legato: the old notes end after the new one has started, so that it can glide from them.
  const KeyList previous = mPosition.sounding;
  // Emptied so that StartNote leaves just the new key in the list. Without legato it is empty
  // already, and the loop below has nothing to end.
  mPosition.sounding.Clear();
  StartNote(note, 8 * step, VelocityOf(note, step), offset);
  for (int key : previous) {
    // A note-off for the same key would also end the note that has just started.
    if (key != note.key) queue.Add(IMidiMsg::Make(IMidiMsg::kNoteOff, 0, key, 0, offset));
  }
}

void Arpeggiator::ReleaseNotes(int offset) {
  for (int key : mPosition.sounding) {
    queue.Add(IMidiMsg::Make(IMidiMsg::kNoteOff, 0, key, 0, offset));
  }
  mPosition.sounding.Clear();
}

// ---- Settings and resets

void Arpeggiator::SetEnabled(bool on) {
  if (on == state.arp.on) return;
  // Has to come before ClearNotes, which drops the list of sounding keys; their note-offs would
  // never be sent.
  if (!on) ReleaseNotes(0);
  state.arp.on = on;
  ClearNotes();
}

void Arpeggiator::ClearNotes() {
  mInput.clear();
  mPattern.Clear();
  mSustainReleased.Clear();
  mSustainDown = false;
  // The dice survive the new position, so that the random series goes on instead of starting over.
  const ArpRandom random = mPosition.random;
  mPosition = Position();
  mPosition.random = random;
  for (auto& queued : state.arp.keyNoteInfo) queued.Clear();
  state.arp.noteOffset = 0;
  std::fill(mStepOutput.begin(), mStepOutput.end(), 0.0);
  PublishNotes();
  PublishOutputs(0);
}

void Arpeggiator::Reset() {
  ReleaseNotes(0);
  ClearNotes();
}

// Step and count go to -1, which stands for no step yet, and the clock takes the song's place anew
// at its next Follow. Held and sounding notes stay.
void Arpeggiator::ResyncToTransport() {
  Position& at = mPosition;
  at.step = at.lastStepCount = -1;
  mStepSet = true;
  at.stepPhase = 0;
  at.stepOffset = 0;
  at.delayed = {};
  at.clock.Forget();
}

void Arpeggiator::RestartTiming() {
  mPosition.lastStepCount = -1;
  mPosition.stepPhase = 0;
  mPosition.clock.Forget();
}

void Arpeggiator::SetClockMode(int mode) {
  // Done even if the mode stays the same: a pending step reset has a meaning only in that one
  // mode.
  if (mode != kArpStepReset) mPosition.stepResetPending = false;
  if (mode == settings.clockMode) return;
  settings.clockMode = mode;
  RestartTiming();
}

void Arpeggiator::SetKeyStep(bool on) {
  if (on == settings.keyStep) return;
  settings.keyStep = on;
  mPosition.restartPending = mPosition.stepResetPending = false;
  RestartTiming();
}

// SetEnabled comes first, as a switch clears the position that TakePlaceOf copies at the end.
// LeadItself has to run while mRoot still points to the old root, or this one would stay in that
// root's list of followers.
void Arpeggiator::FollowRoot(Arpeggiator& root, bool copyRunning) {
  SetEnabled(root.state.arp.on);
  settings = root.settings;
  if (mRoot != &root) {
    LeadItself();
    mRoot = &root;
    root.mFollowers.push_back(this);
  }
  if (copyRunning) TakePlaceOf(root);
}

void Arpeggiator::LeadItself() {
  std::erase(mRoot->mFollowers, this);
  mRoot = this;
}

// Its notes stay its own: they may differ from the root's.
void Arpeggiator::TakePlaceOf(const Arpeggiator& root) {
  // Note-offs are sent only for keys in this list. With the root's list, this oscillator's own
  // notes would hang.
  const KeyList sounding = mPosition.sounding;
  mPosition = root.mPosition;
  mPosition.sounding = sounding;
  mPattern.FollowPosition(root.mPattern);
  state.arp.noteOffset = root.state.arp.noteOffset;
}

// With other keys, or none, they would go another way from here.
void Arpeggiator::BringFollowers(int frame) {
  for (Arpeggiator* follower : mFollowers) {
    const Block& block = follower->mBlock;
    // Leaves out followers that have already played past this frame or whose block ends before it.
    if (frame < block.done || frame >= block.frames) continue;
    follower->PlayTo(frame + 1);
    follower->TakePlaceOf(*this);
    const Outputs& newest = follower->mOutputs[follower->mOutputCount - 1];
    // PublishOutputs rewrites the entry of this frame. The mark for a joined step has to be set
    // again, or it would be lost there.
    follower->mStepJoins = newest.from == frame && newest.joins;
    follower->PublishOutputs(frame);
  }
}

bool Arpeggiator::IsIdle() const {
  return mPattern.IsEmpty() && mInput.empty() && mPosition.sounding.IsEmpty();
}

bool Arpeggiator::HasNewKey() const {
  return std::any_of(mInput.begin(), mInput.end(),
                     [](const Input& input) { return input.message.IsNoteOn(); });
}

// ---- What voices and modulation see

void Arpeggiator::PublishNotes() {
  // Voices look at this count as well: with the arpeggiator on and no key held, a note still
  // unreleased ends in EndRelease.
  state.arp.heldCount = mPattern.Count();
  for (int key = 0; key < kKeys; ++key) state.arp.held[key] = mPattern.IsHeld(key);
}

void Arpeggiator::PublishOutputs(int frame) {
  const Position& at = mPosition;
  mStepSet = false;
  currentStep = at.step;
  double length = 0, note = 0, velocity = 0;
  // The step is -1 after a resync, and then all three values stay 0.
  if (IsWithin(currentStep)) {
    length = std::clamp(settings.stepGate[at.step] + at.lengthRandomOffset, 0.0, 1.0);
    // An offset of 12 gives 0.5.
    note = state.arp.noteOffset / 24;
    velocity = std::clamp(settings.stepVelocity[at.step] + at.velocityRandomOffset, 0.0, 1.0);
  }
  // Frame 0 starts the list anew, and a second call for the same frame replaces its entry. Once
  // the list is full, later frames overwrite the last entry.
  if (frame == 0) {
    mOutputCount = 1;
  } else if (mOutputs[mOutputCount - 1].from != frame && mOutputCount < mOutputs.size()) {
    ++mOutputCount;
  }
  Outputs& newest = mOutputs[mOutputCount - 1];
  const bool joins = std::exchange(mStepJoins, false);
  // Stays set for the rest of the block once a step has joined.
  mHasJoinedSteps = joins || (mHasJoinedSteps && frame > 0);
  newest = {frame, {length, note, velocity, at.pulse.Value()}, joins, state.arp.noteOffset};
  std::copy(newest.values.begin(), newest.values.end(), state.arp.outputs);
}

double Arpeggiator::OutputAt(int output, int frame) const {
  // Searches backwards for the last change at or before the frame: with changes at 0, 100 and 300,
  // frame 250 gets the values from 100.
  size_t i = mOutputCount - 1;
  while (i > 0 && mOutputs[i].from > frame) --i;
  return mOutputs[i].values[size_t(output)];
}

// Applies the changes up to this frame and returns the frame of the next one, or the largest int
// if none is left.
int Arpeggiator::TakeOutputs(int frame) {
  size_t next = 1;
  while (next < mOutputCount && mOutputs[next].from <= frame) ++next;
  for (size_t i = 0; i < next; ++i) {
    // Each join is used up once, from the oldest to the newest, so the latest pitch offset wins.
    // Released voices keep the pitch they had.
    if (!std::exchange(mOutputs[i].joins, false)) continue;
    for (Voice& voice : state.ActiveVoices()) {
      if (voice.GetBusy() && !voice.IsReleased()) {
        voice.arpNoteOffsetInUse = mOutputs[i].noteOffset;
      }
    }
  }
  const auto& values = mOutputs[next - 1].values;
  std::copy(values.begin(), values.end(), state.arp.outputs);
  return next < mOutputCount ? mOutputs[next].from : std::numeric_limits<int>::max();
}

}  // namespace zarvine
