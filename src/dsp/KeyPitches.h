#pragma once

#include <array>

#include "dsp/Slots.h"

namespace zarvine {

constexpr double kChordSeconds = 0.05;  // keys that come within it are one chord

// What glides between notes know of each key, in Hz; -1 unknown.
struct KeyPitches {
  std::array<double, kKeys> lastPitch;  // at which the key sounded last
  std::array<double, kKeys> glideFrom;  // where the key's next note starts, used once

  KeyPitches() {
    lastPitch.fill(-1);
    glideFrom.fill(-1);
  }
};

}  // namespace zarvine
