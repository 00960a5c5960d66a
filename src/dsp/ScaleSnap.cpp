/*
 * Tests keys against scales kept as 12-bit masks of semitones above the root, and moves a key
 * outside its scale to the nearest one inside. Snapping puts every candidate through the same
 * membership test.
 */
#include "dsp/ScaleSnap.h"

#include <initializer_list>

#include "dsp/Slots.h"

namespace zarvine {
namespace {

constexpr int Steps(std::initializer_list<int> semitones) {
  int mask = 0;
  for (int semitone : semitones) mask |= 1 << semitone;
  return mask;
}

}  // namespace

const KeyScale kScaleTable[kScales] = {
    {"Off (Chromatic)", 0xFFF},
    {"Major (Ionian)", Steps({0, 2, 4, 5, 7, 9, 11})},
    {"Natural Minor (Aeolian)", Steps({0, 2, 3, 5, 7, 8, 10})},
    {"Harm Minor", Steps({0, 2, 3, 5, 7, 8, 11})},
    {"Melodic Minor", Steps({0, 2, 3, 5, 7, 9, 11})},
    {"Dorian", Steps({0, 2, 3, 5, 7, 9, 10})},
    {"Phrygian", Steps({0, 1, 3, 5, 7, 8, 10})},
    {"Lydian", Steps({0, 2, 4, 6, 7, 9, 11})},
    {"Mixolydian", Steps({0, 2, 4, 5, 7, 9, 10})},
    {"Locrian", Steps({0, 1, 3, 5, 6, 8, 10})},
    {"Pentatonic Major", Steps({0, 2, 4, 7, 9})},
    {"Pentatonic Minor", Steps({0, 3, 5, 7, 10})},
    {"Blues", Steps({0, 3, 5, 6, 7, 10})},
    {"Whole Tone", Steps({0, 2, 4, 6, 8, 10})},
    {"Diminished (Half-Whole)", Steps({0, 1, 3, 4, 6, 7, 9, 10})},
};

bool IsKeyInScale(int key, int root, int scale) {
  if (!IsKey(key)) return false;
  if (scale <= 0 || scale >= kScales) return true;
  // The second modulo keeps the bit number in 0..11 when the key lies below the root: key 0 with
  // root 7 gives -7, then 5.
  return kScaleTable[scale].pitchClasses >> (((key - root) % 12 + 12) % 12) & 1;
}

int SnapKeyToScale(int key, int root, int scale) {
  if (!IsKey(key) || IsKeyInScale(key, root, scale)) return key;
  // Trying the lower key first settles ties downwards: 61 in C major becomes 60, not 62.
  // Candidates beyond 0..127 fail the test, so the result stays a key.
  for (int distance = 1; distance <= 6; ++distance) {
    if (IsKeyInScale(key - distance, root, scale)) return key - distance;
    if (IsKeyInScale(key + distance, root, scale)) return key + distance;
  }
  return key;
}

}  // namespace zarvine
