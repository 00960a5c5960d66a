#pragma once

#include <array>
#include <vector>

#include "dsp/ModulationLinks.h"
#include "engine/ModSources.h"
#include "plugin/GlobalLinks.h"

namespace zarvine {

// A parameter as the tables of links know it: an oscillator's slot, or one that all share.
struct LinkPlace {
  int oscillator = -1, slot = -1;
  int global = -1;  // index in the tables of shared parameters
  int macro = -1;   // of them; own sources have tables apart for these
};
LinkPlace FindLinkPlace(int param);
int ParamOfSlot(int oscillator, int slot);  // the way back

struct ModLink {
  int source, param;  // ModSourceId
  double depth;
};

// Where all links stand: in the instrument, or in a saved state. Knows nothing of what has to
// follow a change.
struct LinkTables {
  std::array<OscLinkDepths*, kOscillators> oscillators;
  GlobalLinks* shared;

  double Depth(int source, int param) const;  // 0: no link
  void SetDepth(int source, int param, double depth) const;
  std::vector<ModLink> All() const;
};

}  // namespace zarvine
