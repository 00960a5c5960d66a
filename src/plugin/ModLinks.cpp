#include "plugin/ModLinks.h"

#include <algorithm>

#include "engine/ZarvineDSP.h"
#include "plugin/Reach.h"
#include "plugin/Zarvine.h"

namespace zarvine {

namespace {

// What the engines don't move.
bool IsFixed(const LinkPlace& target, int param) {
  if (target.oscillator >= 0) {
    return target.slot == kSlotFilterType || target.slot == kSlotFxType ||
           target.slot == kSlotPulseWidthRandom ||
           (target.slot >= kSlotNoteTuning && target.slot < kSlotLfoStartPhase);
  }
  return param == kParamMasterVolume || param == kParamPitchBendRange ||
         param == kParamModWheelRatio;
}

// A press on a blend or on the gain of a modulation keeps the macros that are linked to it.
bool TakesManyMacros(const LinkPlace& target) {
  return target.slot == kSlotBlend || (target.slot >= kSlotBlendGain && target.slot <= kSlotAmGain);
}

bool IsMacro(int source) { return source >= kSourceMacro && source < kSourceMacro + kMacros; }

LinkTables TablesOf(const Zarvine& plugin) {
  LinkTables tables{{}, &plugin.links};
  for (size_t o = 0; o < kOscillators; ++o) {
    tables.oscillators[o] = &plugin.engines[o].modulation.depths;
  }
  return tables;
}

}  // namespace

bool CanLink(int source, int param) {
  const ModSource from = FindModSource(source);
  const LinkPlace target = FindLinkPlace(param);
  if (from.row < 0 || (target.oscillator < 0 && target.global < 0)) return false;
  if (IsFixed(target, param)) return false;
  if (from.IsShared()) return target.macro < 0 || from.row != kSharedMacro + target.macro;
  return target.oscillator < 0 || target.oscillator == from.oscillator;
}

bool CanAddLink(const Zarvine& plugin, int source, int param) {
  if (!CanLink(source, param)) return false;
  const int target = param - kParamMacro;
  if (!IsMacro(source) || target < 0 || target >= kMacros) return true;
  const int moved = ReachFrom(1 << target, kMacros, [&](int from, int to) {
    return IsLink(GetLinkDepth(plugin, kSourceMacro + from, kParamMacro + to));
  });
  return !(moved >> (source - kSourceMacro) & 1);
}

double GetLinkDepth(const Zarvine& plugin, int source, int param) {
  return TablesOf(plugin).Depth(source, param);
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
  const bool exists = IsLink(GetLinkDepth(plugin, source, param));
  const bool changes = exists && (depth == 0 || CanLink(source, param));
  if (changes || (!exists && depth != 0 && CanAddLink(plugin, source, param))) {
    plugin.RecordCompoundEdit([&] { RestoreLinkDepth(plugin, source, param, depth); });
  }
}

void RestoreLinkDepth(Zarvine& plugin, int source, int param, double depth) {
  const ModSource from = FindModSource(source);
  const LinkPlace target = FindLinkPlace(param);
  const bool fromLfo = from.IsOwn() && from.row < kOwnArpLength;
  const bool wasLinked = IsLink(GetLinkDepth(plugin, source, param));
  depth = std::clamp(depth, -1.0, 1.0);
  if (target.oscillator < 0 && from.IsOwn() && !IsLink(depth) && !wasLinked) return;
  TablesOf(plugin).SetDepth(source, param, depth);
  if (target.oscillator >= 0) {
    plugin.engines[size_t(target.oscillator)].modulation.routesDirty = true;
  } else {
    plugin.MarkGlobalLinksChanged();
  }
  // These take the engine lock, so not for every step of a depth that is dragged.
  if (fromLfo && wasLinked != IsLink(depth)) {
    if (target.macro >= 0) {
      plugin.RemoveLfoMacroLink(from.row, target.macro);
    } else {
      plugin.RefreshLfoSourceLinks(from.row);  // LFOs that move nothing rest
    }
  }
  plugin.stateModified = true;
  plugin.requests.Ask(kRedrawModulation);
}

void AddLink(Zarvine& plugin, int source, int param) {
  if (!CanAddLink(plugin, source, param)) return;
  plugin.RecordCompoundEdit([&] {
    for (int macro = 0; IsMacro(source) && macro < kMacros; ++macro) {
      if (IsLink(GetLinkDepth(plugin, kSourceMacro + macro, param))) {
        SetLinkDepth(plugin, kSourceMacro + macro, param, 0);
      }
    }
    SetLinkDepth(plugin, source, param, 1);
  });
}

bool ToggleLink(Zarvine& plugin, int source, int param) {
  if (IsLink(GetLinkDepth(plugin, source, param))) {
    SetLinkDepth(plugin, source, param, 0);
    return true;
  }
  if (!CanAddLink(plugin, source, param)) return false;
  if (TakesManyMacros(FindLinkPlace(param))) {
    SetLinkDepth(plugin, source, param, 1);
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

std::vector<ModLink> GetAllLinks(const Zarvine& plugin) { return TablesOf(plugin).All(); }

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
