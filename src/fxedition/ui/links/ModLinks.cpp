/*
 * Answers which modulation source moves which parameter and edits those links. Each call turns a
 * source id into a row and owner with FindModSource, then picks a table by target: the links of
 * one block for its own parameters, or the links of the whole effect for macros and pedals.
 * SetLinkDepth writes the depth, marks the table as changed and raises the plug-in's change count;
 * ToggleLink goes through it. The readers serve the window: GetLinks gathers the links of one
 * parameter, KnobMovedBy and GetSourceValue tell where each takes its knob.
 */
#include "fxedition/ui/links/ModLinks.h"

#include <algorithm>
#include <cmath>

#include "fxedition/engine/ZarvineFXDSP.h"
#include "fxedition/plugin/ZarvineFX.h"

namespace fxedition {

using zarvine::FindModSource, zarvine::IsLink, zarvine::ModSource;

namespace {

// Shared rows count macros first, then the player's sources, so a performance row is row -
// kMacros. Own rows count LFOs first, then arpeggiators. The helpers below rely on this order.
constexpr int kSharedSources = kMacros + kPerformanceSources;
constexpr int kOwnSources = kLfos + kArpSources;  // of each block
constexpr double kShownDepth = 1e-6;              // smaller ones aren't shown

bool IsMacro(int param) { return param >= kParamMacro && param < kParamMacro + kMacros; }
bool IsGlobal(int param) { return param >= kFirstGlobal && param < kFirstGlobal + kGlobals; }

// The effects edition lacks some of the instrument's sources.
bool Exists(const ModSource& source) {
  return source.IsOwn() ? source.row < kOwnSources
                        : source.IsShared() && source.row < kSharedSources;
}

// The depths of a source that all blocks share or that belongs to this one, by slot.
iplug::Relaxed<double>* BlockDepths(BlockLinks& links, const ModSource& source) {
  const int row = source.row;
  if (source.IsOwn()) return row < kLfos ? links.lfoLinks[row] : links.arpLinks[row - kLfos];
  return row < kMacros ? links.macroLinks[row] : links.perfLinks[row - kMacros];
}

// A template, so that GetLinkDepth gets a const reference from const tables and SetLinkDepth one
// it can write to.
template <class Links>
auto& SharedDepth(Links& links, int row, int param) {
  const int global = param - kFirstGlobal;
  return row < kMacros ? links.macroGlobalLinks[row][global]
                       : links.perfGlobalLinks[row - kMacros][global];
}

// There is one entry for each row and target, not one for each block. Its owner tells which
// block's source holds it, so two blocks can't link their LFO of the same row to one macro or
// pedal.
template <class Links>
auto& OwnedLinkOf(Links& links, int row, int param) {
  const int global = param - kFirstGlobal, macro = param - kParamMacro;
  if (row < kLfos) {
    return IsMacro(param) ? links.lfoOwnedMacroLinks[row][macro]
                          : links.lfoOwnedGlobalLinks[row][global];
  }
  return IsMacro(param) ? links.arpOwnedMacroLinks[row - kLfos][macro]
                        : links.arpOwnedGlobalLinks[row - kLfos][global];
}

}  // namespace

bool CanLink(int source, int param) {
  const ModSource from = FindModSource(source);
  if (!Exists(from)) return false;
  if (FxParamLayout::IsBlockParam(param)) {
    return from.IsShared() || from.oscillator == param / kBlockSlots;
  }
  // Arpeggiators are own sources beyond the LFO rows, so they reach neither macros nor pedals.
  const bool isLfo = from.IsOwn() && from.row < kLfos;
  return isLfo ? IsMacro(param) || FxParamLayout::IsPedalParam(param)
               : from.IsShared() && FxParamLayout::IsPedalParam(param);
}

double GetLinkDepth(const ZarvineFX& effects, int source, int param) {
  const ModSource from = FindModSource(source);
  if (!Exists(from)) return 0;
  if (FxParamLayout::IsBlockParam(param)) {
    const int block = param / kBlockSlots;
    // The block's table is indexed by row alone. Without this test, the LFO of another block would
    // read the link of this block's LFO in the same row.
    if (from.IsOwn() && from.oscillator != block) return 0;
    return BlockDepths(effects.engines[size_t(block)]->links, from)[param % kBlockSlots];
  }
  if (!IsGlobal(param)) return 0;
  if (from.IsShared()) return SharedDepth(effects.links, from.row, param);
  const zarvine::OwnedLink& link = OwnedLinkOf(effects.links, from.row, param);
  // A link held by another block's source counts as none for this one.
  return link.Owner() == from.oscillator ? double(link.depth) : 0;
}

void SetLinkDepth(ZarvineFX& effects, int source, int param, double depth) {
  const ModSource from = FindModSource(source);
  if (!Exists(from)) return;
  depth = std::clamp(depth, -1.0, 1.0);
  ++effects.changes;
  if (FxParamLayout::IsBlockParam(param)) {
    const int block = param / kBlockSlots;
    if (from.IsOwn() && from.oscillator != block) return;
    BlockLinks& links = effects.engines[size_t(block)]->links;
    BlockDepths(links, from)[param % kBlockSlots] = depth;
    links.changed = true;
  } else if (IsGlobal(param)) {
    if (from.IsShared()) {
      SharedDepth(effects.links, from.row, param) = depth;
    } else {
      zarvine::OwnedLink& link = OwnedLinkOf(effects.links, from.row, param);
      // Clearing is left to the owner, while a real depth takes the entry over from whichever
      // block had it.
      if (!IsLink(depth) && link.Owner() != from.oscillator) return;  // it is another block's
      link.depth = depth;
      link.owner = IsLink(depth) ? from.oscillator : -1;
    }
    effects.links.changed = true;
  }
}

bool ToggleLink(ZarvineFX& effects, int source, int param) {
  if (!CanLink(source, param)) return false;
  const bool linked = IsLink(GetLinkDepth(effects, source, param));
  // Clears all macros before the new one is set, so at most one drives the parameter after a macro
  // is added here. Removing a link skips this, and other kinds of source don't disturb the macros.
  if (source < kMacros && !linked) {
    for (int macro = 0; macro < kMacros; ++macro) SetLinkDepth(effects, macro, param, 0);
  }
  SetLinkDepth(effects, source, param, linked ? 0 : 1);
  return true;
}

std::vector<zarvine::ModLinkEntry> GetLinks(const ZarvineFX& effects, int param) {
  std::vector<zarvine::ModLinkEntry> found;
  const auto add = [&](int first, int end) {
    for (int source = first; source < end; ++source) {
      const double depth = GetLinkDepth(effects, source, param);
      // The sign doesn't matter: -0.5 is listed, 0.0000001 is not.
      if (std::abs(depth) > kShownDepth) found.push_back({source, depth});
    }
  };
  add(zarvine::kSourcePitchBend, zarvine::kSourceLfo);
  add(zarvine::kSourceMacro, zarvine::kSourcePitchBend);
  add(zarvine::kSourceLfo, zarvine::kSourceFlipFlop);
  return found;
}

double KnobMovedBy(const ZarvineFX& effects, const zarvine::ModLinkEntry& link, int param,
                   double value) {
  const iplug::IParam& moved = *effects.GetParam(param);
  const double way = value * link.depth;
  // Pedals are moved in their own units, whatever way the knob has to go for one.
  if (FxParamLayout::IsPedalParam(param)) {
    // The offset is a share of the range in the pedal's units, normalized only afterwards. With a
    // range of 0..10, a value of 2 and a way of 0.5, the pedal goes to 7, and the knob to wherever
    // 7 lies on its scale.
    return moved.Normalize(moved.Value() + way * (moved.Max() - moved.Min()));
  }
  // LFOs swing to both sides, so they get half the depth each way: at depth 0.5 and value 1 a
  // macro adds 0.5, an LFO 0.25.
  return moved.Normalized() + (link.source >= zarvine::kSourceLfo ? way / 2 : way);
}

double GetSourceValue(const ZarvineFX& effects, int source, int block) {
  const ModSource from = FindModSource(source);
  if (!Exists(from)) return 0;
  if (from.IsOwn()) {
    if (from.row >= kLfos) return 0;  // what an arpeggiator plays is over in a moment
    return effects.engines[size_t(from.oscillator)]->lfoOutput[from.row];
  }
  if (from.row < kMacros) return effects.ParamValue(kParamMacro + from.row);
  // The block matters only here, but must be a valid index even when the parameter belongs to
  // none.
  return effects.engines[size_t(block)]->performance[from.row - kMacros];
}

}  // namespace fxedition
