#include "plugin/LinkTables.h"

namespace zarvine {

namespace {

OwnedLink& OwnedLinkOf(GlobalLinks& links, int row, const LinkPlace& target) {
  return target.macro >= 0 ? links.owned.macros[row][target.macro]
                           : links.owned.params[row][target.global];
}

}  // namespace

LinkPlace FindLinkPlace(int param) {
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

int ParamOfSlot(int oscillator, int slot) {
  const int random = slot - kSlotArpRandomSpeed;
  return random < 0 ? ParamIndex::Block(oscillator, slot)
                    : ParamIndex::PerOscArpRandom(oscillator, random);
}

double LinkTables::Depth(int source, int param) const {
  const ModSource from = FindModSource(source);
  const LinkPlace target = FindLinkPlace(param);
  if (from.row < 0) return 0;
  if (target.oscillator >= 0) {
    const OscLinkDepths& depths = *oscillators[size_t(target.oscillator)];
    if (from.IsShared()) return depths.shared[from.row][target.slot];
    return from.oscillator == target.oscillator ? double(depths.own[from.row][target.slot]) : 0;
  }
  if (target.global < 0) return 0;
  if (from.IsShared()) return shared->shared.depth[from.row][target.global];
  const OwnedLink& link = OwnedLinkOf(*shared, from.row, target);
  return link.Owner() == from.oscillator ? double(link.depth) : 0;
}

void LinkTables::SetDepth(int source, int param, double depth) const {
  const ModSource from = FindModSource(source);
  const LinkPlace target = FindLinkPlace(param);
  if (target.oscillator >= 0) {
    OscLinkDepths& depths = *oscillators[size_t(target.oscillator)];
    (from.IsShared() ? depths.shared : depths.own)[from.row][target.slot] = depth;
  } else if (from.IsShared()) {
    shared->shared.depth[from.row][target.global] = depth;
  } else {
    OwnedLink& link = OwnedLinkOf(*shared, from.row, target);
    if (!IsLink(depth) && link.Owner() != from.oscillator) return;  // it may be another one's
    link.depth = depth;
    link.owner = IsLink(depth) ? from.oscillator : -1;
  }
}

std::vector<ModLink> LinkTables::All() const {
  std::vector<ModLink> found;
  const auto add = [&found](int source, int param, double depth) {
    if (std::abs(depth) > kLinkThreshold) found.push_back({source, param, depth});
  };
  for (int o = 0; o < kOscillators; ++o) {
    const OscLinkDepths& depths = *oscillators[size_t(o)];
    for (int slot = 0; slot < kModulationSlots; ++slot) {
      const int param = ParamOfSlot(o, slot);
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
    const LinkPlace target = FindLinkPlace(param);
    if (target.global < 0) continue;
    for (int row = 0; row < kSharedModSources; ++row) {
      add(SharedSourceId(row), param, shared->shared.depth[row][i]);
    }
    for (int row = 0; row < kOwnModSources; ++row) {
      const OwnedLink& link = OwnedLinkOf(*shared, row, target);
      if (link.Owner() >= 0) add(OwnSourceId(link.Owner(), row), param, link.depth);
    }
  }
  return found;
}

}  // namespace zarvine
