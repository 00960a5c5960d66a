#pragma once

#include <array>
#include <cstdint>

#include "dsp/Slots.h"

namespace zarvine {

class Zarvine;

// Which modulation sources have moved since the last look, so that only what they move is drawn
// anew. Bits as in plugin/ModLinks.h.
class SourceMotion {
 public:
  void Update(const Zarvine& plugin);

  uint32_t shared = 0;                       // but for LFOs
  std::array<uint32_t, kOscillators> own{};  // LFOs and arpeggiators of an oscillator
  std::array<std::array<bool, kLfos>, kOscillators> lfoDrawings{};  // output, phase or step changed

  // Whether a parameter with these links moves.
  bool Moves(uint32_t links, int oscillator) const;  // oscillator -1: one that all share
  bool Any() const;

 private:
  struct LfoState {
    double output = 0, phase = 0;
    int counter = 0;
  };
  std::array<std::array<LfoState, kLfos>, kOscillators> mLfos{};
  std::array<double, kMacros> mMacros{};
  std::array<double, kSharedModSources> mPlayer{};  // by SharedModSource
  std::array<std::array<double, 4>, kOscillators> mArps{};
};

}  // namespace zarvine
