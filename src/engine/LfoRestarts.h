#pragma once

#include <algorithm>
#include <vector>

#include "dsp/LfoGenerator.h"
#include "dsp/Slots.h"

namespace zarvine {

// The frames at which notes restart an engine's LFOs. Most are known before a block's LFOs render;
// those of the arpeggiator and the arrangement come after it and make them render again from there.
struct LfoRestarts {
  struct Frames : std::vector<int> {
    size_t rendered = 0;  // how many of them the LFO has followed in this block

    // The first one that it has not followed yet; `end` without one.
    int FirstLate(int end) const {
      for (size_t i = rendered; i < size(); ++i) end = std::min(end, (*this)[i]);
      return end;
    }
  };
  Frames offsets[kLfos];

  LfoRestarts() {
    for (Frames& list : offsets) list.reserve(1024);
  }

  void NoteOn(const LfoGenerator (&lfos)[kLfos], int offset) {
    for (int l = 0; l < kLfos; ++l) {
      const bool restarts = lfos[l].retrigMode == kLfoRetrig || lfos[l].hold;
      Frames& list = offsets[l];
      if (restarts && list.size() < list.capacity()) list.push_back(std::max(offset, 0));
    }
  }
  // Offsets count from the start of the next block from now on.
  void EndBlock(int frames) {
    for (Frames& list : offsets) {
      std::erase_if(list, [frames](int offset) { return offset < frames; });
      for (int& offset : list) offset -= frames;
      list.rendered = 0;
    }
  }
  void Clear() {
    for (Frames& list : offsets) {
      list.clear();
      list.rendered = 0;
    }
  }
};

}  // namespace zarvine
