#include "plugin/ModLinks.h"

#include <algorithm>

#include "engine/ZarvineDSP.h"
#include "plugin/GlobalLinks.h"
#include "plugin/Zarvine.h"

namespace zarvine {

namespace {

// A parameter as the tables know it: an oscillator's slot, or one that all share.
struct Target {
  int oscillator = -1, slot = -1;
  int global = -1;  // index in the tables of shared parameters
  int macro = -1;   // of them; own sources have tables apart for these
};

Target FindTarget(int param) {
  const int random = param - ParamIndex::PerOscArpRandom(0, 0);
  if (random >= 0 && random < 4 * kOscillators) {
    return {random / 4, kSlotArpRandomSpeed + random % 4};
  }
  if (param >= 0 && param < kOscillators * kBlockSlots) {
    return {param / kBlockSlots, param % kBlockSlots};
  }
  const int global = param - kFirstGlobalParam;
  if (global < 0 || global >= kGlobalParams) return {};
  const int macro = param - kParamMacro;
  return {-1, -1, global, macro >= 0 && macro < kMacros ? macro : -1};
}

// What the engines don't move.
bool IsFixed(const Target& target, int param) {
  if (target.oscillator >= 0) {
    return target.slot == kSlotFilterType || target.slot == kSlotFxType ||
           (target.slot >= kSlotNoteTuning && target.slot < kSlotLfoStartPhase);
  }
  return param == kParamMasterVolume || param == kParamPitchBendRange ||
         param == kParamModWheelRatio;
}

template <typename Links>
auto& OwnedLinkOf(Links& links, int row, const Target& target) {
  return target.macro >= 0 ? links.owned.macros[row][target.macro]
                           : links.owned.params[row][target.global];
}

}  // namespace

bool CanLink(int source, int param) {
  const ModSource from = FindModSource(source);
  const Target target = FindTarget(param);
  if (from.row < 0 || (target.oscillator < 0 && target.global < 0)) return false;
  if (IsFixed(target, param)) return false;
  if (from.IsShared()) return target.macro < 0 || from.row != kSharedMacro + target.macro;
  return target.oscillator < 0 || target.oscillator == from.oscillator;
}

double GetLinkDepth(const Zarvine& plugin, int source, int param) {
  const ModSource from = FindModSource(source);
  const Target target = FindTarget(param);
  if (from.row < 0) return 0;
  if (target.oscillator >= 0) {
    const OscLinkDepths& depths = plugin.engines[size_t(target.oscillator)].modulation.depths;
    if (from.IsShared()) return depths.shared[from.row][target.slot];
    return from.oscillator == target.oscillator ? double(depths.own[from.row][target.slot]) : 0;
  }
  if (target.global < 0) return 0;
  if (from.IsShared()) return plugin.links.shared.depth[from.row][target.global];
  const OwnedLink& link = OwnedLinkOf(plugin.links, from.row, target);
  return link.Owner() == from.oscillator ? double(link.depth) : 0;
}

double GetSourceValue(const Zarvine& plugin, int source, int oscillator) {
  const ModSource from = FindModSource(source);
  if (from.IsOwn()) {
    const ZarvineDSP& engine = plugin.engines[size_t(from.oscillator)];
    if (from.row >= kOwnArpLength) return engine.arp.outputs[from.row - kOwnArpLength];
    const LfoDisplay& lfo = engine.lfoDisplay[from.row];
    return lfo.valid ? double(lfo.output) : 0;
  }
  if (!from.IsShared()) return 0;
  if (from.row < kMacros) return plugin.GetModulatedMacroValue(from.row);
  const Modulation& player = plugin.engines[size_t(std::max(oscillator, 0))].modulation;
  if (from.row >= kSharedOsc) return std::clamp(10 * player.osc[from.row - kSharedOsc], -1.0, 1.0);
  return player.PlayerValues()[size_t(from.row - kSharedPitchBend)];
}

void SetLinkDepth(Zarvine& plugin, int source, int param, double depth) {
  if (CanLink(source, param)) RestoreLinkDepth(plugin, source, param, depth);
}

void RestoreLinkDepth(Zarvine& plugin, int source, int param, double depth) {
  const ModSource from = FindModSource(source);
  const Target target = FindTarget(param);
  const bool fromLfo = from.IsOwn() && from.row < kOwnArpLength;
  const bool wasLinked = IsLink(GetLinkDepth(plugin, source, param));
  depth = std::clamp(depth, -1.0, 1.0);
  if (target.oscillator >= 0) {
    ZarvineDSP& engine = plugin.engines[size_t(target.oscillator)];
    OscLinkDepths& depths = engine.modulation.depths;
    (from.IsShared() ? depths.shared : depths.own)[from.row][target.slot] = depth;
    engine.modulation.routesDirty = true;
  } else {
    if (from.IsShared()) {
      plugin.links.shared.depth[from.row][target.global] = depth;
    } else {
      OwnedLink& link = OwnedLinkOf(plugin.links, from.row, target);
      if (!IsLink(depth) && !wasLinked) return;  // it may be another one's
      link.depth = depth;
      link.owner = IsLink(depth) ? from.oscillator : -1;
    }
    plugin.MarkGlobalLinksChanged();
  }
  // These take the engine lock, so not for every step of a depth that is dragged.
  if (fromLfo && wasLinked != IsLink(depth)) {
    if (target.macro >= 0) plugin.RemoveLfoMacroLink(from.row, target.macro);
    plugin.RefreshLfoSourceLinks(from.row);  // LFOs that move nothing rest
  }
  plugin.stateModified = true;
  plugin.requests.Ask(kRedrawModulation);
}

void AddLink(Zarvine& plugin, int source, int param) {
  if (!CanLink(source, param)) return;
  const bool isMacro = source >= kSourceMacro && source < kSourceMacro + kMacros;
  for (int macro = 0; isMacro && macro < kMacros; ++macro) {
    if (IsLink(GetLinkDepth(plugin, kSourceMacro + macro, param))) {
      SetLinkDepth(plugin, kSourceMacro + macro, param, 0);
    }
  }
  SetLinkDepth(plugin, source, param, 1);
}

bool ToggleLink(Zarvine& plugin, int source, int param) {
  if (!CanLink(source, param)) return false;
  if (IsLink(GetLinkDepth(plugin, source, param))) {
    SetLinkDepth(plugin, source, param, 0);
  } else {
    AddLink(plugin, source, param);
  }
  return true;
}

std::vector<ModLinkEntry> GetLinks(const Zarvine& plugin, int param) {
  std::vector<ModLinkEntry> found;
  for (int source = 0; source < kModSourceIds; ++source) {
    const double depth = GetLinkDepth(plugin, source, param);
    if (std::abs(depth) > kShownDepth) found.push_back({source, depth});
  }
  return found;
}

std::vector<ModLink> GetAllLinks(const Zarvine& plugin) {
  std::vector<ModLink> found;
  const auto add = [&found](int source, int param, double depth) {
    if (std::abs(depth) > kLinkThreshold) found.push_back({source, param, depth});
  };
  for (int o = 0; o < kOscillators; ++o) {
    const OscLinkDepths& depths = plugin.engines[size_t(o)].modulation.depths;
    for (int slot = 0; slot < kModulationSlots; ++slot) {
      const int random = slot - kSlotArpRandomSpeed;
      const int param =
          random < 0 ? ParamIndex::Block(o, slot) : ParamIndex::PerOscArpRandom(o, random);
      for (int row = 0; row < kSharedModSources; ++row) {
        add(SharedSourceId(row), param, depths.shared[row][slot]);
      }
      for (int row = 0; row < kOwnModSources; ++row) {
        add(OwnSourceId(o, row), param, depths.own[row][slot]);
      }
    }
  }
  for (int i = 0; i < kGlobalParams; ++i) {
    const int param = kFirstGlobalParam + i;
    const Target target = FindTarget(param);
    if (target.global < 0) continue;
    for (int row = 0; row < kSharedModSources; ++row) {
      add(SharedSourceId(row), param, plugin.links.shared.depth[row][i]);
    }
    for (int row = 0; row < kOwnModSources; ++row) {
      const OwnedLink& link = OwnedLinkOf(plugin.links, row, target);
      if (link.Owner() >= 0) add(OwnSourceId(link.Owner(), row), param, link.depth);
    }
  }
  return found;
}

uint32_t LinkBitOf(int source) {
  const ModSource from = FindModSource(source);
  if (from.IsOwn()) {
    if (from.row < kOwnArpLength) return kLinkLfo << from.row;
    return from.row == kOwnArpStep ? kLinkArpStep : kLinkArp << (from.row - kOwnArpLength);
  }
  if (!from.IsShared()) return 0;
  if (from.row < kMacros) return kLinkMacro << from.row;
  if (from.row >= kSharedOsc) return kLinkOscillators;
  if (from.row >= kSharedFlipFlop) return kLinkFlipFlop << (from.row - kSharedFlipFlop);
  return kLinkPitchBend << (from.row - kSharedPitchBend);
}

uint32_t GetLinkMask(const Zarvine& plugin, int param) {
  uint32_t mask = 0;
  for (const ModLinkEntry& link : GetLinks(plugin, param)) mask |= LinkBitOf(link.source);
  return mask;
}

}  // namespace zarvine
