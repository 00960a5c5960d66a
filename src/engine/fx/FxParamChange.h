#pragma once

#include <array>
#include <cstdint>

#include "engine/ParamIndex.h"

namespace zarvine {

// A pedal parameter's value, modulation included, and who gets it.
struct FxParamChange {
  double value = 0;             // in the parameter's own unit
  uint32_t oscillatorMask = 0;  // bit o: the node's pedal of oscillator o
  FxNodeId node = -1;
  int pedalParam = 0;   // number within the pedal, see ParamIndex::PedalParam
  bool shared = false;  // the node's shared pedal
  bool swings = false;  // an LFO or an arpeggiator moves it
};

// Room for every pedal parameter there is; filled and read without allocating.
struct FxParamChangeList {
  std::array<FxParamChange, kFxChains * kPedalParams> changes;
  int count = 0;

  void Add(const FxParamChange& change) {
    if (count < int(changes.size())) changes[count++] = change;
  }
  const FxParamChange* begin() const { return changes.data(); }
  const FxParamChange* end() const { return changes.data() + count; }
};

}  // namespace zarvine
