/*
 * Counts the keys that hold each note, so that with two keys on note 60 only the first Acquire
 * returns true and only the last Release returns 60.
 */
#include "engine/MappedNotes.h"

namespace zarvine {
namespace {

bool IsHolder(int source, int key) {
  return source >= 0 && source < MappedNotes::kSources && key >= 0 && key < kKeys;
}

}  // namespace

int MappedNotes::NoteOf(int source, int key) const {
  return IsHolder(source, key) ? mNote[size_t(source)][size_t(key)] - 1 : -1;
}

bool MappedNotes::Acquire(int source, int key, int note, int channel) {
  // A key holds one note at a time: overwriting its entry would leave the old note's count too
  // high.
  if (!IsHolder(source, key) || note < 0 || note >= kKeys || channel < 0 || channel > 15 ||
      NoteOf(source, key) >= 0) {
    return false;
  }
  mNote[size_t(source)][size_t(key)] = uint8_t(note + 1);
  if (++mHolders[size_t(note)] > 1) return false;
  mChannel[size_t(note)] = uint8_t(channel);
  return true;
}

int MappedNotes::Release(int source, int key) {
  const int note = NoteOf(source, key);
  if (note < 0) return -1;
  mNote[size_t(source)][size_t(key)] = 0;
  return --mHolders[size_t(note)] == 0 ? note : -1;
}

}  // namespace zarvine
