#include "plugin/HeldKeys.h"

#include <algorithm>
#include <cassert>

#include "dsp/ScaleSnap.h"
#include "engine/MidiControllers.h"

namespace zarvine {

using iplug::IMidiMsg;

namespace {

constexpr int kChannels = 16;

template <typename Function>
void ForEach(const KeySet& keys, Function&& function) {
  if (keys.none()) return;
  for (int key = 0; key < kKeys; ++key) {
    if (keys[key]) function(key);
  }
}

bool Has(int oscillators, int oscillator) { return oscillators >> oscillator & 1; }

// Recorded keys are one for each channel, as the arrangement keeps their channels apart.
bool IsKey(const HeldKeys::Key& held, int channel, int key) {
  return held.key == key && (!held.recorded || held.channel == channel);
}

}  // namespace

void SharedKeySet::Store(const KeySet& keys) {
  const KeySet lower(~0ull);
  mWords[0].store((keys & lower).to_ullong(), std::memory_order_relaxed);
  mWords[1].store((keys >> 64).to_ullong(), std::memory_order_relaxed);
}

HeldKeys::HeldKeys(NoteTarget& target) : mTarget(target) {
  mKeys.reserve((kChannels + 1) * kKeys);
  mChord.reserve(kKeys);
}

// ---- The player

void HeldKeys::NoteOn(const IMidiMsg& message) {
  const int channel = message.Channel(), key = message.data1;
  mLastPressed = key;
  if ((Holds() || chordRecording) && Drop(channel, key)) return Update();

  const Key pressed = MakeKey(message);
  const bool flips = Flips(pressed.fromSong);
  for (int o = 0; flips && o < kOscillators; ++o) {
    if (!Has(pressed.oscillators, o)) continue;
    KeySet leaving = mSounding[o];
    for (const Key& held : mKeys) {
      if (held.fromSong != pressed.fromSong) leaving &= ~NotesOn(o, held);
    }
    mTarget.BeginExchange(o, leaving, NotesOn(o, pressed));
  }
  if (Drop(channel, key)) PlayKeys();  // a key that comes again sounds again
  if (flips) ReleaseLike(pressed);
  mKeys.push_back(pressed);
  if (flips) {
    PlayKeys();
    mTarget.EndExchange();
  }
  Update();
}

void HeldKeys::NoteOff(const IMidiMsg& message) {
  if (chordRecording) return;
  const int channel = message.Channel();
  auto held = std::find_if(mKeys.begin(), mKeys.end(), [&](const Key& held) {
    return held.channel == channel && held.key == message.data1;
  });
  if (held == mKeys.end()) {  // what isn't recorded is one key for all channels
    held = std::find_if(mKeys.begin(), mKeys.end(),
                        [&](const Key& held) { return IsKey(held, channel, message.data1); });
  }
  if (held == mKeys.end() || (holdOn && !held->fromSong)) return;
  if (Flips(held->fromSong) && held->channel != channel) return;
  mKeys.erase(held);
  Update();
}

void HeldKeys::SetPedal(bool down, int channel) {
  if (down && Records()) return;  // a recorded note is as long as its key is held
  mPedalDown = down;
  const auto message =
      IMidiMsg::Make(IMidiMsg::kController, channel, kSustainPedal, down ? 127 : 0);
  for (int o = 0; o < kOscillators; ++o) {
    if (!down || Has(Focus(), o)) mTarget.Send(o, message, {});
  }
}

void HeldKeys::ReleaseRecorded() {
  std::erase_if(mKeys, [](const Key& key) { return key.recorded; });
  Update();
}

void HeldKeys::ReleaseAll() {
  mKeys.clear();
  Update();
}

void HeldKeys::ReleaseOwn() {
  ReleaseLike({});
  Update();
}

void HeldKeys::ReleaseLike(const Key& key) {
  std::erase_if(mKeys, [&](const Key& held) { return held.fromSong == key.fromSong; });
}

// ---- How keys play

void HeldKeys::SetHold(bool on) {
  holdOn = on;
  if (on) return KeepOneKey();
  ReleaseOwn();
  if (!mPedalDown) SetPedal(false);
}

void HeldKeys::SetOneKeyFlip(bool on) {
  oneKeyFlip = on;
  KeepOneKey();
}

void HeldKeys::SetScale(int root, int scale) {
  scaleRoot = (root % 12 + 12) % 12;
  scaleIndex = std::clamp(scale, 0, kScales - 1);
}

void HeldKeys::SetFocus(int oscillators) {
  mFocus = oscillators;
  for (Key& key : mKeys) {
    if (!key.fromSong && !unseen) key.oscillators &= uint8_t(mFocus);
  }
  Update();
}

void HeldKeys::SetRecordTracks(int tracks) {
  mRecordTracks = tracks;
  if (tracks < 0) {
    mTake = {};  // nobody reads the recording any more
    std::erase_if(mKeys, [](const Key& key) { return key.FollowsTake(); });
  }
  for (Key& key : mKeys) {
    key.recorded &= tracks >= 0;
    if (key.FollowsTake()) key.oscillators &= uint8_t(tracks);
  }
  Update();
}

void HeldKeys::RecordAgain() {
  for (Key& key : mKeys) {
    key.wasHeld |= !key.recorded;
    key.recorded = key.oscillators != 0;
  }
  mTake = {};
  WriteTake();
}

int HeldKeys::MoveWheel(int wheel, int oscillators, double position) {
  int& bySong = mMovedBySong[size_t(wheel - kSharedPitchBend)];
  int& moved = mMoved[size_t(wheel - kSharedPitchBend)];
  oscillators |= bySong;
  if (!IsWheelAway(position)) oscillators |= moved;
  if (PlaysAll()) bySong = oscillators;
  moved |= oscillators;
  if (position == 0) bySong = moved = 0;
  return oscillators;
}

void HeldKeys::StartChordRecording() {
  if (chordRecording) return;
  mKeys.clear();
  for (int n = 0; n < kKeys; ++n) {
    Note& note = mNotes[n];
    Key key;
    key.key = key.root = uint8_t(n);
    key.channel = note.channel;
    key.velocity = note.velocity;
    for (int o = 0; o < kOscillators; ++o) key.oscillators |= uint8_t(IsSounding(o, n) << o);
    if (!key.oscillators) continue;
    key.notes.set(size_t(n));
    note.recorded = false;
    mKeys.push_back(key);
  }
  chordRecording = true;
  Update();
}

void HeldKeys::StopChordRecording() {
  if (!chordRecording) return;
  KeySet keys;
  for (const Key& key : mKeys) keys.set(key.key);
  mChord.clear();
  int lowest = -1;
  ForEach(keys, [&](int key) {
    if (lowest < 0) lowest = key;
    mChord.push_back(key - lowest);
  });
  chordNotes = int(mChord.size());
  chordRecording = false;
  chordPlayback = !mChord.empty();
  ReleaseAll();
}

void HeldKeys::CancelChordRecording() {
  if (!chordRecording) return;
  chordRecording = false;
  ReleaseAll();
}

void HeldKeys::SetChord(std::vector<int>& intervals, bool playback) {
  mChord.swap(intervals);
  chordNotes = int(mChord.size());
  chordPlayback = playback && !mChord.empty();
  ReleaseOwn();
}

void HeldKeys::SetChordPlayback(bool on) {
  chordPlayback = on && !mChord.empty();
  if (on) return KeepOneKey();
  ReleaseOwn();
}

bool HeldKeys::Flips(bool fromSong) const {
  return oneKeyFlip && !chordRecording && ((holdOn && !fromSong) || chordPlayback);
}

// The key pressed last, or the highest one. A song's notes are as long as they are.
void HeldKeys::KeepOneKey() {
  if (!Flips(false) || mKeys.empty()) return;
  const auto rank = [this](const Key& key) {
    return key.fromSong ? -1 : key.key == mLastPressed ? kKeys : key.key;
  };
  const Key kept = *std::max_element(mKeys.begin(), mKeys.end(),
                                     [&](const Key& a, const Key& b) { return rank(a) < rank(b); });
  if (kept.fromSong) return;
  ReleaseLike(kept);
  mKeys.push_back(kept);
  Update();
}

// ---- Notes of others

void HeldKeys::PlayFor(Other holder, int o, const IMidiMsg& message, const NoteRoute& route) {
  const size_t oscillator = size_t(o), note = message.data1;
  mOthers[holder][oscillator][note] = message.IsNoteOn();
  if (message.IsNoteOn()) mOtherVelocities[oscillator][note] = message.data2;
  const Other another = holder == kPreview ? kArrangement : kPreview;
  const bool isPlayed = mSounding[oscillator][note] && mNotes[note].channel == 0;
  if (!isPlayed && !mOthers[another][oscillator][note]) mTarget.Send(o, message, route);
}

// ---- Engines that lost their notes

void HeldKeys::PlayAgain(int o) {
  mSounding[o].reset();
  if (mPedalDown && Has(Focus(), o)) {
    mTarget.Send(o, IMidiMsg::Make(IMidiMsg::kController, 0, kSustainPedal, 127), {});
  }
  const KeySet &sequenced = HeldFor(kArrangement, o), &previewed = HeldFor(kPreview, o);
  ForEach(sequenced | previewed, [&](int note) {
    mTarget.Send(o, IMidiMsg::Make(IMidiMsg::kNoteOn, 0, note, mOtherVelocities[size_t(o)][note]),
                 {.sourceKey = note, .sequenced = sequenced[note]});
  });
  Update();
}

void HeldKeys::StartAgain(int o, int n) {
  const Note& note = mNotes[n];
  if (!IsSounding(o, n)) return;
  mTarget.Send(o, IMidiMsg::Make(IMidiMsg::kNoteOn, note.channel, n, note.velocity),
               {.sourceKey = note.lane});
}

void HeldKeys::Forget() {
  mKeys.clear();
  mLastPressed = -1;
  mPedalDown = false;
  holdOn = chordRecording = false;
  for (auto* sets : {&mSounding, &mOthers[kArrangement], &mOthers[kPreview]}) sets->fill({});
  mTake = {};
  ShowKeys();
}

// ---- From keys to notes

HeldKeys::Key HeldKeys::MakeKey(const IMidiMsg& message) const {
  Key key;
  key.key = key.root = message.data1;
  key.channel = uint8_t(message.Channel());
  key.velocity = message.data2;
  key.fromSong = mSongPlays;
  key.oscillators = uint8_t(Oscillators());
  if (!chordRecording) {
    key.recorded = Records();
    key.root = uint8_t(SnapKeyToScale(key.key, scaleRoot, scaleIndex));
  }
  if (chordRecording || !chordPlayback) {
    key.notes.set(key.root);
    return key;
  }
  for (int interval : mChord) {
    const int note = SnapKeyToScale(key.root + interval, scaleRoot, scaleIndex);
    if (IsKey(note)) key.notes.set(size_t(note));
  }
  return key;
}

int HeldKeys::Oscillators() const {
  return Records() && !chordRecording ? mFocus & mRecordTracks : Focus();
}

KeySet HeldKeys::NotesOn(int o, const Key& key) const {
  if (!Has(key.oscillators, o)) return {};
  return mTarget.IsLegato(o) ? KeySet().set(key.root) : key.notes;
}

bool HeldKeys::Drop(int channel, int key) {
  return std::erase_if(mKeys, [&](const Key& held) { return IsKey(held, channel, key); }) > 0;
}

void HeldKeys::Update() {
  PlayKeys();
  ShowKeys();
  assert(IsBalanced());
}

// Ends and starts notes until each oscillator, and the recording, has those of the held keys.
void HeldKeys::PlayKeys() {
  for (int o = 0; o < kOscillators; ++o) {
    KeySet wanted;
    for (const Key& key : mKeys) wanted |= NotesOn(o, key);
    ForEach(mSounding[o] & ~wanted, [&](int note) { End(o, note); });
  }
  for (const Key& key : mKeys) {
    for (int o = 0; o < kOscillators; ++o) {
      ForEach(NotesOn(o, key) & ~mSounding[o], [&](int note) { Start(key, o, note); });
    }
  }
  WriteTake();
}

void HeldKeys::Start(const Key& key, int o, int n) {
  Note& note = mNotes[n];
  const auto has = [n](const KeySet& notes) { return notes[n]; };
  if (std::none_of(mSounding.begin(), mSounding.end(), has)) {
    // A lane for each note: by it the oscillators tell which of their notes modulate each other.
    // The arrangement's notes use their own number, and so do those that are recorded with it. The
    // others take numbers that no piano has: a note of the song would now and then modulate them.
    int lane = n;
    if (!key.recorded) {
      lane = mNextLane;
      mNextLane = lane + 1 == kPianoBegin ? kPianoEnd : (lane + 1) % kKeys;
    }
    note = {uint8_t(key.recorded ? 0 : key.channel), key.velocity, uint8_t(lane), key.recorded};
  }
  mSounding[o].set(size_t(n));
  const bool sounds = has(HeldFor(kArrangement, o)) || has(HeldFor(kPreview, o));
  if (key.recorded && sounds && !mTarget.IsLegato(o)) return;
  mTarget.Send(o, IMidiMsg::Make(IMidiMsg::kNoteOn, note.channel, n, key.velocity),
               {.sourceKey = note.lane});
}

void HeldKeys::End(int o, int n) {
  const Note& note = mNotes[n];
  mSounding[o].reset(size_t(n));
  if (note.channel == 0) {
    if (HeldFor(kPreview, o)[n]) return;
    // What is recorded replaces what the arrangement plays.
    const bool replaces = note.recorded && mRecordTracks >= 0 && Has(mRecordTracks, o);
    if (HeldFor(kArrangement, o)[n] && !replaces) return;
    mOthers[kArrangement][o].reset(size_t(n));
  }
  mTarget.Send(o, IMidiMsg::Make(IMidiMsg::kNoteOff, note.channel, n, 0), {});
}

void HeldKeys::WriteTake() {
  std::array<KeySet, kChannels> wanted[2];
  // What replaces other notes comes first: it glides from them.
  for (const bool legato : {false, true}) {  // which play a chord's root alone
    for (const Key& key : mKeys) {
      if (!key.recorded) continue;
      const KeySet notes = legato ? KeySet().set(key.root) : key.notes;
      KeySet& open = mTake[legato][key.channel];
      ForEach(notes & ~open, [&](int note) {
        mTarget.Record(IMidiMsg::Make(IMidiMsg::kNoteOn, key.channel, note, key.velocity), legato);
      });
      open |= notes;
      wanted[legato][key.channel] |= notes;
    }
  }
  for (const bool legato : {false, true}) {
    for (size_t c = 0; c < kChannels; ++c) {
      ForEach(mTake[legato][c] & ~wanted[legato][c], [&](int note) {
        mTarget.Record(IMidiMsg::Make(IMidiMsg::kNoteOff, int(c), note, 0), legato);
      });
    }
    mTake[legato] = wanted[legato];
  }
}

void HeldKeys::ShowKeys() {
  KeySet lit, roots;
  for (const Key& key : mKeys) {
    lit |= key.notes;
    if (holdOn) lit.set(key.key);
    if (chordPlayback && !chordRecording) roots.set(key.root);
  }
  litKeys.Store(lit);
  chordRoots.Store(roots);
}

// ---- Questions

int HeldKeys::KeyInScale(int key) const {
  if (chordRecording) return key;  // chords may leave the scale
  return SnapKeyToScale(key, scaleRoot, scaleIndex);
}

bool HeldKeys::IsBalanced() const {
  for (int o = 0; o < kOscillators; ++o) {
    const KeySet known = mSounding[o] | HeldFor(kArrangement, o) | HeldFor(kPreview, o);
    for (int note = 0; note < kKeys; ++note) {
      if (!known[note] && mTarget.IsHeld(o, note)) return false;
    }
  }
  return true;
}

}  // namespace zarvine
