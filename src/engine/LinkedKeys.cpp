/*
 * Ties the keys of a new chord to keys that are held, and writes the result into one of the shared
 * note records. The record in use so far is left alone: another one is picked, wiped, filled and
 * made active. A chord key that finds no held key keeps a target of -1.
 */
#include "engine/LinkedKeys.h"

#include <cstdlib>

namespace zarvine {
namespace {

// The lower one of two that are equally near; -1 for an empty list.
int Nearest(int key, const KeyList& rising) {
  int nearest = -1;
  for (int candidate : rising) {
    if (nearest < 0 || std::abs(candidate - key) < std::abs(nearest - key)) nearest = candidate;
  }
  return nearest;
}

KeyList Without(const KeyList& keys, const KeyList& taken) {
  KeyList rest;
  for (int key : keys) {
    if (!taken.Contains(key)) rest.Add(key);
  }
  return rest;
}

// Prefers a record that no note refers to any more.
int FreeRecord(const NoteTables& notes) {
  int record = -1;
  for (int i = 0; i < kLinkedKeyMaps; ++i) {
    if (i == notes.activeKeyMap) continue;
    if (record < 0 || notes.linkedKeyMaps[i].useCount < notes.linkedKeyMaps[record].useCount) {
      record = i;
    }
  }
  return record;
}

}  // namespace

void UpdateLinkedKeyMap(NoteTables& notes, const KeyList& held, const KeyList& chord, int focusKey,
                        bool smartGlide) {
  notes.activeKeyMap = FreeRecord(notes);
  LinkedKeyMap& map = notes.linkedKeyMaps[notes.activeKeyMap];
  map = LinkedKeyMap();
  map.targetKey.fill(-1);
  map.targetPitch.fill(-1);
  map.hasKeys = !held.IsEmpty();
  for (int key : held) map.keys[key] = true;

  if (!smartGlide) {
    int focus = focusKey;
    if (!held.Contains(focus)) focus = held.IsEmpty() ? -1 : held[held.Count() - 1];
    for (int key : chord) map.targetKey[key] = focus;
    return;
  }
  // With 60 64 67 held and a chord of 60 65 69, 60 stays with itself, while 65 and 69 pair in
  // order with 64 and 67.
  const KeyList comers = Without(chord, held), leavers = Without(held, chord);
  for (int key : chord) {
    if (held.Contains(key)) map.targetKey[key] = key;
  }
  for (int i = 0; i < comers.Count(); ++i) {
    const int key = comers[i];
    // A single comer takes the nearest leaver rather than the first: 66 after 64 and 67 goes to
    // 67.
    const bool inOrder = comers.Count() > 1 && i < leavers.Count();
    map.targetKey[key] =
        leavers.IsEmpty() ? Nearest(key, held) : (inOrder ? leavers[i] : Nearest(key, leavers));
  }
}

}  // namespace zarvine
