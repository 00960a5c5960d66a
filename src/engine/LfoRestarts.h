#pragma once

#include <algorithm>
#include <vector>

#include "dsp/LfoGenerator.h"
#include "dsp/Slots.h"

namespace zarvine {

// The frames at which notes restart an engine's LFOs.
struct LfoRestarts {
  std::vector<int> offsets[kLfos];

  LfoRestarts() {
    for (std::vector<int>& list : offsets) list.reserve(1024);
  }

  void NoteOn(const LfoGenerator (&lfos)[kLfos], int offset) {
    for (int l = 0; l < kLfos; ++l) {
      const bool restarts = lfos[l].retrigMode == kLfoRetrig || lfos[l].hold;
      std::vector<int>& list = offsets[l];
      if (restarts && list.size() < list.capacity()) list.push_back(std::max(offset, 0));
    }
  }
  void Clear() {
    for (std::vector<int>& list : offsets) list.clear();
  }
};

}  // namespace zarvine
