#pragma once

#include <array>
#include <optional>
#include <vector>

#include "dsp/Slots.h"
#include "plugin/arrangement/ProjectSnapshot.h"

namespace zarvine {

// What is being recorded into the arrangement and becomes part of it later: a state that is saved
// meanwhile holds it already.
struct RecordedSoFar {
  // All items of the oscillators' tracks, also those from before.
  std::optional<std::array<std::vector<SeqItem>, kOscillators>> items;
  std::optional<SeqItem> micClip;

  void AddTo(ProjectSnapshot& project) const;
};

}  // namespace zarvine
