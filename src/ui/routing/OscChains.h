#pragma once

#include <array>
#include <vector>

#include "framework/graphics/Types.h"
#include "ui/routing/OscRouteGraph.h"

namespace zarvine {

// Where the cards of the routing matrix stand: trees side by side, each modulator below what it
// modulates, and below each of them when it modulates several. That can be thousands of cards.
// Units of an unzoomed view, from the corner of the first tree.
struct OscChains {
  using IRECT = iplug::igraphics::IRECT;
  static constexpr float kWidth = 156, kHeight = 56, kOpenWidth = 176, kOpenHeight = 284;
  static constexpr float kLevel = 30;  // between a card and its modulators
  static constexpr float kBus = 7;     // below the card, the line that joins them

  struct Card {
    int oscillator = -1;
    int parent = -1;  // the oscillator that this one modulates here, -1 none
    IRECT r;
    int modulators = 0;  // below it; their middles from first to last:
    float first = 0, last = 0;
    bool isSolePath = false;  // to the parent: the two can be swapped

    IRECT Swap() const { return {r.CentreX() - 16, r.T - 22, r.CentreX() + 16, r.T - 5}; }
    // With the lines to its modulators.
    IRECT Extent() const;
  };

  OscChains() = default;
  OscChains(const OscRouteGraph& graph, const std::array<bool, kOscillators>& open);

  std::vector<Card> cards;
  float width = 0, height = 0;
};

}  // namespace zarvine
