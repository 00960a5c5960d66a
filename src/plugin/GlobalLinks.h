#pragma once

#include "dsp/OwnedLink.h"
#include "engine/ParamIndex.h"
#include "framework/core/Relaxed.h"

namespace zarvine {

// Links of modulation sources to the parameters above the oscillator blocks; those to a block's
// parameters are in its engine's Modulation. The editor writes them, the audio thread reads them.

// Depths by SharedModSource and parameter - kFirstGlobalParam.
struct GlobalLinkDepths {
  iplug::Relaxed<double> depth[kSharedModSources][kGlobalParams];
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
