#pragma once

#include <span>

#include "engine/ParamRow.h"

namespace zarvine {

// What another product has otherwise than the instrument.
struct SlotVariant {
  // Instead of the instrument's rows for the same slots; of LFOs and steps those of the first one.
  std::span<const ParamRow> rows;
  int firstNote = 0;          // pitch class that the tunings begin with, 0 = C
  bool allAutomated = false;  // also steps, tunings and the MIDI map
};

// Defines the parameters of one oscillator: as many slots as `block` has. `number` counts from 1.
// `block` outlives its display functions.
void DefineSlotParameters(std::span<iplug::IParam> block, int number,
                          const SlotVariant& variant = {});

}  // namespace zarvine
