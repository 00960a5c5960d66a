#pragma once

namespace zarvine {

// Scales that keys can snap to. `root` is a pitch class 0..11 (0 = C). Scale 0 and unknown scales
// accept every key.
struct KeyScale {
  const char* name;
  int pitchClasses;  // bit p: p semitones above the root belong to the scale
};

inline constexpr int kScales = 15;
extern const KeyScale kScaleTable[kScales];

// False for a key outside 0..127.
bool IsKeyInScale(int key, int root, int scale);

// The nearest key of the scale, the lower one of two; a key outside 0..127 stays as it is.
int SnapKeyToScale(int key, int root, int scale);

}  // namespace zarvine
