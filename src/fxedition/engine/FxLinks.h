#pragma once

#include "dsp/OwnedLink.h"
#include "framework/core/Relaxed.h"
#include "fxedition/engine/FxParamLayout.h"

namespace fxedition {

// How far modulation sources move parameters, in travel of their knobs; 0 is no link. The editor
// writes these tables and then sets `changed`; the audio thread reads them.

enum PerformanceSource : int {
  kPitchBend,
  kModWheel,
  kVelocity,
  kAftertouch,
  kKeytrack,
  kPerformanceSources
};
// What an arpeggiator tells of the step that it plays.
enum ArpSource : int { kArpLength, kArpNote, kArpVelocity, kArpSources };

// Links onto the parameters of one block, by slot.
struct BlockLinks {
  template <int sources>
  using Depths = iplug::Relaxed<double>[sources][kBlockSlots];

  Depths<kLfos> lfoLinks;
  Depths<kMacros> macroLinks;
  Depths<kPerformanceSources> perfLinks;
  Depths<kArpSources> arpLinks;
  iplug::Relaxed<bool> changed = true;
};

// Links onto the parameters above the blocks, by parameter - kFirstGlobal. An LFO or an arpeggiator
// belongs to a block, which is named beside the depth.
struct GlobalLinks {
  template <int sources>
  using Depths = iplug::Relaxed<double>[sources][kGlobals];
  template <int sources, int targets>
  using Owned = zarvine::OwnedLink[sources][targets];

  Depths<kMacros> macroGlobalLinks;
  Depths<kPerformanceSources> perfGlobalLinks;
  Owned<kLfos, kGlobals> lfoOwnedGlobalLinks;
  Owned<kArpSources, kGlobals> arpOwnedGlobalLinks;
  Owned<kLfos, kMacros> lfoOwnedMacroLinks;  // instead of the macros' entries above
  Owned<kArpSources, kMacros> arpOwnedMacroLinks;
  iplug::Relaxed<bool> changed = true;
};

}  // namespace fxedition
