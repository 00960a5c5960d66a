#include "ui/routing/PedalSends.h"

#include "engine/fx/PedalBreaks.h"
#include "plugin/Zarvine.h"

namespace zarvine {

namespace {

int CountSends(const Zarvine& plugin, FxNodeId node) {
  int open = 0;
  for (int o = 0; o < kOscillators; ++o) {
    open += plugin.ParamValue(ParamIndex::RoutingMatrixParam(node, o)) > kOpenSend;
  }
  return open;
}

}  // namespace

int PedalMixParam(FxNodeId node) {
  const int type = GetFxNodePedalType(node);
  if (type < 0 || type >= kPedalTypes) return -1;
  return ParamIndex::FxParamForRow(node, kPedalTypeParams[type] + kPedalMix[type]);
}

bool GetsAllOscillators(const Zarvine& plugin, FxNodeId node) {
  return CountSends(plugin, node) == kOscillators;
}

bool GetsAnyOscillator(const Zarvine& plugin, FxNodeId node) {
  return CountSends(plugin, node) > 0;
}

void SetPedalSend(Zarvine& plugin, FxNodeId node, int oscillator, bool open, bool wakes) {
  if (!IsFxNode(node)) return;
  plugin.RecordCompoundEdit([&] {
    for (int o = 0; o < kOscillators; ++o) {
      if (oscillator < 0 || oscillator == o) {
        plugin.EditParam(ParamIndex::RoutingMatrixParam(node, o), open);
      }
    }
    const int mix = PedalMixParam(node);
    if (open && wakes && mix >= 0 && plugin.ParamValue(mix) < kOpenSend) plugin.EditParam(mix, 50);
  });
}

}  // namespace zarvine
