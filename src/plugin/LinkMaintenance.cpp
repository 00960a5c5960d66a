// Keeps the links of modulation sources consistent while the user edits them.
#include <algorithm>
#include <cmath>

#include "engine/ZarvineDSP.h"
#include "engine/fx/PedalBoard.h"
#include "plugin/GlobalLinks.h"
#include "plugin/Zarvine.h"
#include "plugin/links/ModulatedGlobals.h"

namespace zarvine {

void Zarvine::MarkGlobalLinksChanged() {
  globals.LinksChanged();
  pedals.MarkTailsChanged();
}

void Zarvine::RefreshLfoSourceLinks(int slot) {
  if (slot < 0 || slot >= kLfos) return;
  const int source = kOwnLfo + slot;
  unsigned owners = 0;
  const auto visit = [&](OwnedLink& link) {
    if (!IsLink(link.depth)) link.owner = -1;
    owners |= link.OwnerBit();
  };
  for (OwnedLink& link : links.owned.macros[source]) visit(link);
  for (OwnedLink& link : links.owned.params[source]) visit(link);
  {
    std::lock_guard lock(engineMutex);
    for (int o = 0; o < kOscillators; ++o) {
      ZarvineDSP& engine = engines[size_t(o)];
      engine.SetLfoExternallyUsed(slot, owners >> o & 1);
      engine.UpdateLfoActive(slot);  // stops it where nothing uses it any more
    }
  }
  MarkGlobalLinksChanged();
  requests.Ask(kRedrawModulation);
}

void Zarvine::RemoveLfoMacroLink(int slot, int macro) {
  if (slot < 0 || slot >= kLfos || macro < 0 || macro >= kMacros) return;
  {
    std::lock_guard lock(engineMutex);
    for (ZarvineDSP& engine : engines) {
      MacroLink& link = engine.modulation.macroLinks[macro][slot];
      engine.modulation.macroModulation[macro] -= link.contribution;
      link = MacroLink();
    }
  }
  RefreshLfoSourceLinks(slot);
}

bool Zarvine::IsOscillatorRouted(int oscillator) const {
  if (!IsOscillator(oscillator)) return false;
  const auto value = [&](int slot) { return ParamValue(ParamIndex::Block(oscillator, slot)); };
  if ((int(value(kSlotSendTo)) & ~(1 << oscillator)) == 0) return false;
  if (value(kSlotDfm) >= 0.5 || value(kSlotAm) >= 0.5 || value(kSlotAfm) >= 0.5) return true;
  if (std::lround(value(kSlotBlend)) > 0) return true;
  // A blend that is off may still be moved by a player or another oscillator.
  const auto& shared = engines[size_t(oscillator)].modulation.depths.shared;
  for (int source = kSharedVelocity; source < kSharedModSources; ++source) {
    if (std::abs(shared[source][kSlotBlend]) > kLinkThreshold) return true;
  }
  return false;
}

bool Zarvine::SendsTo(int oscillator, int target) const {
  const int targets = int(ParamValue(ParamIndex::Block(oscillator, kSlotSendTo)));
  return target != oscillator && (targets >> target & 1) && IsOscillatorRouted(oscillator);
}

bool Zarvine::Modulates(int oscillator, int target) const {
  const ModulationRoutes& routes = engines[size_t(target)].modulation.routes;
  return SendsTo(oscillator, target) || (routes.linkedOscs >> oscillator & 1) ||
         (globals.movingOscillators >> oscillator & 1);
}

double Zarvine::GetModulatedMacroValue(int macro) const {
  if (macro < 0 || macro >= kMacros) return 0;
  return std::clamp(ParamValue(kParamMacro + macro) + globals.macroMotion[size_t(macro)], -1.0,
                    1.0);
}

}  // namespace zarvine
