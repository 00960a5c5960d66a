#pragma once

#include <cmath>

#include "engine/ParamIndex.h"
#include "framework/core/Relaxed.h"

namespace zarvine {

// Links of modulation sources to the parameters above the oscillator blocks; those to a block's
// parameters are in its engine's Modulation. The editor writes them, the audio thread reads them.

inline bool IsLink(double depth) { return std::abs(depth) > 1e-15; }

// Depths by SharedModSource and parameter - kFirstGlobalParam.
struct GlobalLinkDepths {
  iplug::Relaxed<double> depth[kSharedModSources][kGlobalParams];
};

// An oscillator's own LFO or arpeggiator output that moves something all oscillators share. One
// oscillator at a time can own such a link.
struct OwnedLink {
  iplug::Relaxed<double> depth = 0;
  iplug::Relaxed<int> owner = -1;  // oscillator, -1 none

  bool Exists() const { return owner >= 0 && owner < kOscillators && IsLink(depth); }
};

// By OwnModSource.
struct OwnedGlobalLinks {
  OwnedLink params[kOwnModSources][kGlobalParams];  // by parameter - kFirstGlobalParam
  OwnedLink macros[kOwnModSources][kMacros];        // instead of the macros' entries above
};

struct GlobalLinks {
  GlobalLinkDepths shared;
  OwnedGlobalLinks owned;
};

}  // namespace zarvine
