#include "ui/routing/OscChains.h"

#include <algorithm>

namespace zarvine {

namespace {

constexpr float kBesideTree = 18, kBesideCard = 16;

class Planter {
 public:
  Planter(OscChains& chains, const OscRouteGraph& graph, const std::array<bool, kOscillators>& open)
      : mChains(chains), mGraph(graph), mOpen(open) {}

  // An oscillator that is on the path already has no tree: that is how loops end.
  float Width(int oscillator, unsigned path) {
    if (path >> oscillator & 1) return 0;
    float& known = mWidths[size_t(oscillator)][path];
    if (known > 0) return known;
    return known = std::max(CardWidth(oscillator), Modulators(oscillator, path));
  }

  void Plant(int oscillator, int parent, float left, float top, unsigned path) {
    const float middle = left + Width(oscillator, path) / 2, half = CardWidth(oscillator) / 2;
    const float bottom =
        top + (mOpen[size_t(oscillator)] ? OscChains::kOpenHeight : OscChains::kHeight);
    const size_t index = mChains.cards.size();
    mChains.cards.push_back({});
    mChains.height = std::max(mChains.height, bottom);
    OscChains::Card card;
    card.oscillator = oscillator;
    card.parent = parent;
    card.r = {middle - half, top, middle + half, bottom};
    card.isSolePath = mGraph.IsSolePath(oscillator, parent);

    float x = middle - Modulators(oscillator, path) / 2;
    path |= 1u << oscillator;
    for (const int source : mGraph.Sources(oscillator)) {
      const float width = Width(source, path);
      if (width == 0) continue;
      card.last = x + width / 2;
      if (card.modulators++ == 0) card.first = card.last;
      Plant(source, oscillator, x, bottom + OscChains::kLevel, path);
      x += width + kBesideCard;
    }
    mChains.cards[index] = card;
  }

 private:
  float CardWidth(int oscillator) const {
    return mOpen[size_t(oscillator)] ? OscChains::kOpenWidth : OscChains::kWidth;
  }
  float Modulators(int oscillator, unsigned path) {
    float width = -kBesideCard;
    for (const int source : mGraph.Sources(oscillator)) {
      const float tree = Width(source, path | 1u << oscillator);
      if (tree > 0) width += tree + kBesideCard;
    }
    return width;
  }

  OscChains& mChains;
  const OscRouteGraph& mGraph;
  const std::array<bool, kOscillators>& mOpen;
  std::array<std::array<float, 1 << kOscillators>, kOscillators> mWidths{};  // by path
};

}  // namespace

OscChains::IRECT OscChains::Card::Extent() const {
  if (modulators == 0) return r;
  return {std::min(r.L, first), r.T, std::max(r.R, last), r.B + kLevel};
}

OscChains::OscChains(const OscRouteGraph& graph, const std::array<bool, kOscillators>& open) {
  Planter planter(*this, graph, open);
  for (const int root : graph.Roots()) {
    if (width > 0) width += kBesideTree;
    planter.Plant(root, -1, width, 0, 0);
    width += planter.Width(root, 0);
  }
}

}  // namespace zarvine
