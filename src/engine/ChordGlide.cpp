#include "engine/ChordGlide.h"

#include <cmath>

namespace zarvine {
namespace {

int NearestIndex(int key, const KeyList& keys) {
  int nearest = -1;
  for (int i = 0; i < keys.Count(); ++i) {
    if (nearest < 0 || std::abs(keys[i] - key) < std::abs(keys[nearest] - key)) nearest = i;
  }
  return nearest;
}

// Where note i of the `count` new notes comes from, given the old notes that have no successor yet.
int SourceOf(int i, int count, int key, const KeyList& remaining) {
  const bool inOrder = remaining.Count() > 1 && count > 1 && i < remaining.Count();
  return remaining[inOrder ? i : NearestIndex(key, remaining)];
}

}  // namespace

double KeyPitch(const KeyPitches& notes, int key, double tuning) {
  const double sounded = notes.lastPitch[key];
  return sounded > 0 ? sounded : std::exp2((key - 69) / 12.0) * tuning;
}

double FindNearestKeyPitch(const KeyPitches& notes, int key, const KeyList& keys, double tuning) {
  const int nearest = NearestIndex(key, keys);
  return nearest < 0 ? -1 : KeyPitch(notes, keys[nearest], tuning);
}

void ChordGlide::NoteOn(int key, int time, double sampleRate, bool joinsChord) {
  if (joinsChord) {
    const bool first = mPrevious.IsEmpty() && mNext.IsEmpty();
    if (first || time - mLastNoteTime > sampleRate * kChordSeconds) {
      mPrevious = mNext.IsEmpty() ? mHeld : mNext;
      mPrevious.Sort();
      mNext = mHeld;
      mNext.Remove(key);
    }
    mNext.Add(key);
    mLastNoteTime = time;
    mPending = true;
  }
  mHeld.Add(key);
}

void ChordGlide::SetChords(const KeyList& previous, const KeyList& next) {
  mPrevious = previous;
  mNext = next;
}

void ChordGlide::Clear() { *this = ChordGlide(); }

void ChordGlide::FindStarts(KeyPitches& notes, double tuning) {
  if (!mPending) return;
  mPending = false;
  const auto start = [&](int key, double pitch) {
    if (pitch > 0) notes.glideFrom[key] = pitch;
  };

  KeyList next = mNext, remaining = mPrevious, unmatched;
  next.Sort();
  for (int key : next) {
    if (mPrevious.Contains(key)) {
      remaining.Remove(key);
      start(key, KeyPitch(notes, key, tuning));
    } else {
      unmatched.Add(key);
    }
  }
  if (mPrevious.IsEmpty()) return;
  for (int i = 0; i < unmatched.Count(); ++i) {
    const int key = unmatched[i];
    start(key, remaining.IsEmpty()
                   ? FindNearestKeyPitch(notes, key, mPrevious, tuning)
                   : KeyPitch(notes, SourceOf(i, unmatched.Count(), key, remaining), tuning));
  }
}

}  // namespace zarvine
