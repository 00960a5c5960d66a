/*
 * Reverses a modulation pair by moving one send bit and exchanging values between the blocks of
 * the two oscillators. Parameters go through EditParam inside one compound edit, while the shared
 * link depths are written straight into the engines, followed by a dirty flag for both and a
 * request to redraw.
 */
#include "ui/routing/CarrierSwap.h"

#include <cmath>
#include <utility>

#include "engine/ZarvineDSP.h"
#include "plugin/ModLinks.h"
#include "plugin/Zarvine.h"

namespace zarvine {

namespace {

constexpr int kLinkedSlots[] = {kSlotBlend, kSlotBlendGain, kSlotDfmGain, kSlotAfmGain,
                                kSlotAmGain};
constexpr int kSwitches[] = {kSlotDfm, kSlotAfm, kSlotAm};

// Exchanges the links that all oscillators can have.
void ExchangeRoutingLinks(Zarvine& plugin, int first, int second) {
  Modulation& a = plugin.engines[size_t(first)].modulation;
  Modulation& b = plugin.engines[size_t(second)].modulation;
  for (int source = 0; source < kSharedModSources; ++source) {
    for (const int slot : kLinkedSlots) {
      const double depth = a.depths.shared[source][slot];
      a.depths.shared[source][slot] = double(b.depths.shared[source][slot]);
      b.depths.shared[source][slot] = depth;
    }
  }
  a.routesDirty = true;
  b.routesDirty = true;
  plugin.requests.Ask(kRedrawModulation);
}

}  // namespace

void SwapCarrierModulator(Zarvine& plugin, int modulator, int carrier) {
  if (!IsOscillator(modulator) || !IsOscillator(carrier) || modulator == carrier) return;
  const auto value = [&](int param) { return plugin.OwnParamValue(param); };
  const auto exchange = [&](int a, int b) {
    // Kept first, since the next edit overwrites it.
    const double before = value(a);
    plugin.EditParam(a, value(b));
    plugin.EditParam(b, before);
  };
  const auto param = [](int oscillator, int slot) { return ParamIndex::Block(oscillator, slot); };
  plugin.RecordCompoundEdit([&] {
    const int sends = param(modulator, kSlotSendTo), takes = param(carrier, kSlotSendTo);
    // A send mask has one bit for each target: with modulator 0 and carrier 2, the modulator's
    // mask loses 4 and the carrier's gains 1. Their other sends stay.
    plugin.EditParam(sends, int(value(sends)) & ~(1 << carrier));
    plugin.EditParam(takes, int(value(takes)) | 1 << modulator);
    for (const int slot : kSwitches) exchange(param(modulator, slot), param(carrier, slot));
    for (const int slot : kLinkedSlots) exchange(param(modulator, slot), param(carrier, slot));
    exchange(ParamIndex::PerOscSpectralBlend(modulator), ParamIndex::PerOscSpectralBlend(carrier));
    // The carrier is only ever switched on here; if the modulator is off, it stays as it was.
    if (value(param(modulator, kSlotOscOn)) >= 0.5) plugin.EditParam(param(carrier, kSlotOscOn), 1);
    ExchangeRoutingLinks(plugin, modulator, carrier);
  });
}

}  // namespace zarvine
