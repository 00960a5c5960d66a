#pragma once

#include <array>

#include "dsp/Slots.h"

namespace zarvine {

// Which of the keys held on linked oscillators each new key belongs to, so that it can glide from
// there.
struct LinkedKeyMap {
  std::array<bool, kKeys> keys{};           // held when the record was made
  std::array<int, kKeys> targetKey{};       // for each new key one of `keys`, -1 none
  std::array<double, kKeys> targetPitch{};  // Hz of each of `keys`, -1 unknown; by the first voice
  int useCount = 0;                         // notes that still refer to the record
  bool hasKeys = false;
  bool pitchesKnown = false;  // targetPitch is filled in
};

}  // namespace zarvine
