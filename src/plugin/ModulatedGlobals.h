#pragma once

#include <array>
#include <atomic>
#include <vector>

#include "engine/fx/FxParamChange.h"
#include "plugin/GlobalLinks.h"

namespace zarvine {

// Master Cutoff and Reso, the macros and the pedals' parameters follow their knobs and links block
// by block. These are the ones in use, and what moves them.
struct MovedGlobal {
  int index = 0;       // in the parameter table
  FxNodeId node = -1;  // whose pedal it belongs to; -1 none
  int pedalParam = 0;
  double min = 0, max = 1;
  // Linked sources, a bit each.
  uint8_t macros = 0, oscillators = 0, lfos = 0, arps = 0;
  uint8_t performance = 0;  // from kSharedPitchBend on

  bool IsPerFrame() const { return macros | lfos; }
};

struct ModulatedGlobals {
  static constexpr int kMost = 10 + kFxChains * kPedalParams;  // the first 10 have no pedal
  static constexpr int kPerformanceSources = kSharedOsc - kSharedPitchBend;

  // A macro that an oscillator's LFO or arpeggiator moves.
  struct MacroSource {
    int macro, source;  // OwnModSource
  };

  // Built from the link tables and the pedals in use; `listBuilt` is cleared when links change.
  std::atomic<bool> listBuilt{false};
  int nodesRevision = -1;
  std::array<MovedGlobal, kMost> params;
  int count = 0;
  std::array<MacroSource, kMacros * kOwnModSources> macroSources;
  int macroSourceCount = 0;
  bool perFrame = false;  // some pedal parameter moves within a block

  // Where the first ten are on the way to their knobs.
  std::array<double, 10> smoothed{};
  // How far the first two, Master Cutoff and Reso, move in each frame of a block.
  std::array<std::vector<double>, 2> moves;

  // What oscillators add to each macro right now, for the editor.
  std::array<iplug::Relaxed<double>, kMacros> macroMotion;

  FxParamChangeList pedalChanges;
};

}  // namespace zarvine
