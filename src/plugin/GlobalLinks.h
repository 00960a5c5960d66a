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

  // -1 while there is no link. The editor may end it at any time, so ask once and keep the answer.
  int Owner() const {
    const int oscillator = owner;
    return oscillator >= 0 && oscillator < kOscillators && IsLink(depth) ? oscillator : -1;
  }
  bool Exists() const { return Owner() >= 0; }
  unsigned OwnerBit() const {  // none without a link
    const int oscillator = Owner();
    return oscillator < 0 ? 0 : 1u << oscillator;
  }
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
