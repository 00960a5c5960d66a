#pragma once

#include <algorithm>
#include <array>

#include "dsp/Slots.h"

namespace zarvine {

// The keys that the player holds. Under the engine lock.
struct HeldKeys {
  struct Key {
    bool held = false;
    int velocity = 0;  // 0 unknown
    int channel = -1;
  };
  std::array<Key, kKeys> keys;
  int recordTrackMask = -1;  // oscillators whose tracks take live notes; -1 none are recorded

  bool Any() const {
    return std::any_of(keys.begin(), keys.end(), [](const Key& key) { return key.held; });
  }
};

}  // namespace zarvine
