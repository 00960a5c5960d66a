#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <vector>

#include "dsp/Slots.h"

namespace zarvine {

class Zarvine;

// Which oscillators feed which others, as trees: a carrier on top, its modulators below. It is
// derived from the parameters, never stored, and holds whatever they say, loops too.
class OscRouteGraph {
 public:
  using Routes = std::array<uint8_t, kOscillators>;  // the targets of each, a bit for each

  explicit OscRouteGraph(const Routes& routes = {});
  static Routes Read(const Zarvine& plugin);

  const Routes& GetRoutes() const { return mRoutes; }
  const std::vector<int>& Targets(int oscillator) const { return mTargets[size_t(oscillator)]; }
  const std::vector<int>& Sources(int oscillator) const { return mSources[size_t(oscillator)]; }
  // Carriers, then an oscillator of each loop, then those that stand alone. All others are found
  // below them.
  const std::vector<int>& Roots() const { return mRoots; }

  bool IsReachable(int from, int to) const;  // along targets; from itself too
  bool IsSolePath(int from, int to) const;   // nothing but a direct route leads there

 private:
  bool Search(int from, int to, bool direct) const;

  Routes mRoutes;
  std::array<std::vector<int>, kOscillators> mTargets, mSources;
  std::vector<int> mRoots;
};

// Edits, each one step of undo. False: nothing changed, because the route would close a loop.
bool AddOscRoute(Zarvine& plugin, int source, int target);          // beside its others
bool SetOscRoute(Zarvine& plugin, int source, int target);          // in place of all others
void RemoveOscRoute(Zarvine& plugin, int source, int target = -1);  // -1: all

}  // namespace zarvine
