#include "ui/routing/OscRouteGraph.h"

#include "plugin/Zarvine.h"

namespace zarvine {

namespace {

bool Route(Zarvine& plugin, int source, int target, bool keepOthers) {
  if (!IsOscillator(source) || !IsOscillator(target)) return false;
  if (OscRouteGraph(OscRouteGraph::Read(plugin)).IsReachable(target, source)) return false;
  const auto value = [&](int slot) { return plugin.ParamValue(ParamIndex::Block(source, slot)); };
  const auto write = [&](int slot, double to) {
    plugin.EditParam(ParamIndex::Block(source, slot), to);
  };
  plugin.RecordCompoundEdit([&] {
    write(kSlotSendTo, (keepOthers ? int(value(kSlotSendTo)) : 0) | 1 << target);
    const bool modulates =
        value(kSlotDfm) >= 0.5 || value(kSlotAfm) >= 0.5 || value(kSlotAm) >= 0.5;
    if (!modulates && value(kSlotBlend) < 0.001) write(kSlotDfm, 1);
    if (value(kSlotOscOn) < 0.5) write(kSlotOscOn, 1);
  });
  return true;
}

}  // namespace

OscRouteGraph::Routes OscRouteGraph::Read(const Zarvine& plugin) {
  Routes routes{};
  for (int o = 0; o < kOscillators; ++o) {
    if (!plugin.IsOscillatorRouted(o)) continue;
    const int sendTo = int(plugin.ParamValue(ParamIndex::Block(o, kSlotSendTo)));
    routes[size_t(o)] = uint8_t(sendTo & ~(1 << o));
  }
  return routes;
}

OscRouteGraph::OscRouteGraph(const Routes& routes) : mRoutes(routes) {
  for (int i = 0; i < kOscillators; ++i) {
    for (int j = 0; j < kOscillators; ++j) {
      if (i == j || !(routes[size_t(i)] >> j & 1)) continue;
      mTargets[size_t(i)].push_back(j);
      mSources[size_t(j)].push_back(i);
    }
  }
  std::array<bool, kOscillators> visited{};
  const auto addRoot = [&](int root) {
    mRoots.push_back(root);
    for (int o = 0; o < kOscillators; ++o) visited[size_t(o)] |= IsReachable(o, root);
  };
  for (int o = 0; o < kOscillators; ++o) {
    if (Targets(o).empty() && !Sources(o).empty()) addRoot(o);
  }
  for (int o = 0; o < kOscillators; ++o) {
    if (visited[size_t(o)] || Targets(o).empty()) continue;
    int root = o;  // what only feeds a loop hangs below it
    for (int step = 0; step < kOscillators; ++step) {
      const int next = Targets(root).empty() ? -1 : Targets(root).front();
      if (next < 0 || visited[size_t(next)]) break;
      root = next;
    }
    addRoot(root);
  }
  for (int o = 0; o < kOscillators; ++o) {
    if (!visited[size_t(o)]) mRoots.push_back(o);
  }
}

bool OscRouteGraph::Search(int from, int to, bool direct) const {
  std::vector<int> waiting{from};
  unsigned seen = 1u << from;
  while (!waiting.empty()) {
    const int at = waiting.back();
    waiting.pop_back();
    for (const int next : Targets(at)) {
      if (next == to && (direct || at != from)) return true;
      if (next == to || (seen >> next & 1)) continue;
      seen |= 1u << next;
      waiting.push_back(next);
    }
  }
  return false;
}

bool OscRouteGraph::IsReachable(int from, int to) const {
  if (!IsOscillator(from) || !IsOscillator(to)) return false;
  return from == to || Search(from, to, true);
}

bool OscRouteGraph::IsSolePath(int from, int to) const {
  if (!IsOscillator(from) || !IsOscillator(to) || from == to) return false;
  return !Search(from, to, false);
}

bool AddOscRoute(Zarvine& plugin, int source, int target) {
  return Route(plugin, source, target, true);
}

bool SetOscRoute(Zarvine& plugin, int source, int target) {
  return Route(plugin, source, target, false);
}

void RemoveOscRoute(Zarvine& plugin, int source, int target) {
  if (!IsOscillator(source)) return;
  const int param = ParamIndex::Block(source, kSlotSendTo);
  const int left = IsOscillator(target) ? int(plugin.ParamValue(param)) & ~(1 << target) : 0;
  plugin.EditParam(param, left);
}

}  // namespace zarvine
