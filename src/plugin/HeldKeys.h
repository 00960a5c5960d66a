#pragma once

#include <array>
#include <atomic>
#include <bitset>
#include <cstdint>
#include <vector>

#include "dsp/Slots.h"
#include "engine/NoteRoute.h"
#include "framework/core/IMidiMsg.h"
#include "framework/core/Relaxed.h"

namespace zarvine {

using KeySet = std::bitset<kKeys>;

// Where held keys sound: the engines, or a stand-in for them.
class NoteTarget {
 public:
  virtual ~NoteTarget() = default;
  virtual bool IsLegato(int oscillator) const = 0;  // it plays one note at a time
  virtual void Send(int oscillator, const iplug::IMidiMsg& message, const NoteRoute& route) = 0;
  // From here to the end of the exchange notes of `next` take the place of those that sound.
  virtual void BeginExchange(int oscillator, const KeySet& sounding, const KeySet& next) = 0;
  virtual void EndExchange() = 0;
  // Into the arrangement: for the oscillators that are legato, or for all others.
  virtual void Record(const iplug::IMidiMsg& message, bool legato) = 0;
  virtual bool IsHeld(int oscillator, int note) const = 0;  // by the engine's own account
};

// A set of keys that one thread writes and any thread reads.
class SharedKeySet {
 public:
  void Store(const KeySet& keys);
  bool Any() const { return mWords[0] || mWords[1]; }
  bool operator[](int key) const {
    return IsKey(key) && (mWords[size_t(key / 64)] >> (key % 64) & 1);
  }

 private:
  std::array<std::atomic<uint64_t>, 2> mWords{};
};

// The keys that the player holds, and the notes that follow from them.
//
// There is one list of held keys, each with the notes that it plays on each oscillator. Whatever
// happens - a press, a release, hold, a chord, another record mode - changes that list, and Update
// then ends and starts notes until the oscillators play what the list says. So a note that two keys
// share sounds once and ends with the last of them, on the channel that it started on. All
// changes are heard from the next frame on.
//
// Under the engine lock, except where any thread may ask.
class HeldKeys {
 public:
  struct Key {
    uint8_t key = 0, channel = 0, velocity = 0;
    bool recorded = false;    // into the arrangement
    bool fromSong = false;    // of a host: nothing holds it longer
    bool wasHeld = false;     // before the take that records it, and so it is after that
    uint8_t oscillators = 0;  // that it plays on, a bit each
    uint8_t root = 0;         // all that a legato oscillator plays of it
    KeySet notes;

    bool FollowsTake() const { return recorded && !fromSong && !wasHeld; }
  };

  explicit HeldKeys(NoteTarget& target);

  // ---- The player
  void NoteOn(const iplug::IMidiMsg& message);
  void NoteOff(const iplug::IMidiMsg& message);
  void SetPedal(bool down, int channel = 0);
  void ReleaseRecorded();
  void ReleaseAll();
  void RestartLanes() { mNextLane = 0; }  // nothing sounds any more

  // ---- How keys play from now on
  void SetHold(bool on);        // keys sound until they are pressed again; off releases them
  void SetOneKeyFlip(bool on);  // with hold or a chord, a key takes the place of all others
  void SetScale(int root, int scale);
  void SetFocus(int oscillators);    // those that take new notes; keys end on the others
  void SetRecordTracks(int tracks);  // whose oscillators play and record new keys; -1 none record
  // A host's song plays on all oscillators, and nobody records it, whatever the two above have
  // chosen. So does all that comes while nobody sees what was chosen, as the window is closed. Hold
  // is for keys, not for songs.
  void SetSongPlays(bool on) { mSongPlays = on; }
  void RecordAgain();                   // all that sounds, also by it, for a take that begins
  iplug::Relaxed<bool> unseen = false;  // set by the UI thread
  // A wheel moves there; `wheel` counts from kSharedPitchBend on. Returns those that follow: what
  // it has moved comes back to rest with it, whoever plays by then.
  int MoveWheel(int wheel, int oscillators, double position);

  // While a chord is recorded each key joins or leaves it; it begins with what sounds.
  void StartChordRecording();
  void StopChordRecording();
  void CancelChordRecording();  // the chord stays as it was before
  // Semitones above the root, for keys pressed from now on. Releases those before.
  void SetChord(std::vector<int>& intervals, bool playback);  // takes over the vector's memory
  void SetChordPlayback(bool on);                             // off releases keys

  // ---- Notes that others play, on the first channel
  // There a note sounds on as long as one of its holders is left: the player, the arrangement or
  // the preview of its editor.
  enum Other { kArrangement, kPreview };
  void PlayFor(Other holder, int oscillator, const iplug::IMidiMsg& note, const NoteRoute& route);
  const KeySet& HeldFor(Other holder, int oscillator) const { return mOthers[holder][oscillator]; }

  // ---- Engines that lost their notes
  void PlayAgain(int oscillator);             // all that is held there
  void StartAgain(int oscillator, int note);  // one note that sounds there
  void Forget();  // the engines are silent, and nothing is held any more

  // ---- Questions
  bool Any() const { return !mKeys.empty(); }
  bool IsPedalDown() const { return mPedalDown; }
  const std::vector<Key>& Keys() const { return mKeys; }
  const std::vector<int>& Chord() const { return mChord; }
  int RecordTracks() const { return mRecordTracks; }  // any thread
  bool PlaysAll() const { return mSongPlays || unseen; }
  bool Records() const { return mRecordTracks >= 0 && !PlaysAll(); }
  int Focus() const { return PlaysAll() ? kAllOscillators : mFocus; }
  int Oscillators() const;  // that new keys play on
  bool IsSounding(int oscillator, int note) const { return mSounding[oscillator][note]; }
  bool Plays(int oscillator) const { return mSounding[oscillator].any(); }
  // Whether only hands play notes in this lane, and not the arrangement.
  static bool IsLaneOfHands(int lane) { return lane < kPianoBegin || lane >= kPianoEnd; }
  int KeyInScale(int key) const;  // what a key pressed on the screen plays; any thread
  // Whether each note that an engine holds has somebody who will end it.
  bool IsBalanced() const;

  // For any thread; only the methods above change them.
  iplug::Relaxed<bool> holdOn = false, oneKeyFlip = false;
  iplug::Relaxed<bool> chordRecording = false, chordPlayback = false;
  iplug::Relaxed<int> chordNotes = 0;                 // that the chord has; 0: there is none
  iplug::Relaxed<int> scaleRoot = 0, scaleIndex = 0;  // see SnapKeyToScale
  SharedKeySet litKeys, chordRoots;                   // for the keyboards on the screen

 private:
  struct Note {
    uint8_t channel = 0, velocity = 0, lane = 0;
    bool recorded = false;
  };

  Key MakeKey(const iplug::IMidiMsg& message) const;
  KeySet NotesOn(int oscillator, const Key& key) const;
  bool Holds() const { return holdOn && !mSongPlays; }
  void ReleaseOwn();                 // all but those of a host's song
  void ReleaseLike(const Key& key);  // of the song, or all others
  bool Flips(bool fromSong) const;
  void KeepOneKey();
  bool Drop(int channel, int key);
  void Update();
  void PlayKeys();
  void WriteTake();
  void Start(const Key& key, int oscillator, int note);
  void End(int oscillator, int note);
  void ShowKeys();

  NoteTarget& mTarget;
  std::vector<Key> mKeys;  // in the order in which they were pressed
  int mLastPressed = -1;
  bool mPedalDown = false;
  std::vector<int> mChord;
  static constexpr int kAllOscillators = (1 << kOscillators) - 1;
  int mFocus = kAllOscillators;
  iplug::Relaxed<int> mRecordTracks = -1;
  bool mSongPlays = false;
  // The oscillators whose wheels are away from rest, a bit each.
  std::array<int, kPlayerSources> mMovedBySong{}, mMoved{};
  std::array<KeySet, kOscillators> mOthers[2];
  std::array<std::array<uint8_t, kKeys>, kOscillators> mOtherVelocities{};

  // What the keys sound now.
  std::array<KeySet, kOscillators> mSounding;
  std::array<Note, kKeys> mNotes;
  std::array<std::array<KeySet, 16>, 2> mTake;  // open notes of the recording, by channel
  static constexpr int kPianoBegin = 21, kPianoEnd = 109;  // keys
  int mNextLane = 0;
};

}  // namespace zarvine
