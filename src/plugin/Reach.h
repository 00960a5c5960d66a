#pragma once

namespace zarvine {

// All that can be reached from a few of `count` things, over any number of steps, with those
// themselves. A bit each; `leads`: whether one step leads from a to b.
template <typename Leads>
int ReachFrom(int start, int count, Leads&& leads) {
  int reached = start;
  for (int before = 0; before != reached;) {
    before = reached;
    for (int a = 0; a < count; ++a) {
      for (int b = 0; b < count; ++b) {
        if ((reached >> a & 1) && !(reached >> b & 1) && leads(a, b)) reached |= 1 << b;
      }
    }
  }
  return reached;
}

}  // namespace zarvine
