#pragma once

#include <vector>

namespace zarvine {

constexpr int kFxChains = 8;
constexpr int kFxNodes = 88;

enum PedalType : int {
  kPedalEq,
  kPedalDistortion,
  kPedalBitcrusher,
  kPedalCompressor,
  kPedalPhaser,
  kPedalFlanger,
  kPedalChorus,
  kPedalFilter,
  kPedalDelay,
  kPedalReverb,
  kPedalTypes,
  kPedalVolume = kPedalTypes  // no pedal: a gain for each oscillator
};

// A place for a pedal, 0..87: the ten pedals of chain 1, a volume stage for each oscillator, then
// the pedals of chains 2 to 8. The routing matrix calls it a row.
using FxNodeId = int;

// The user's arrangement: stages one after another, the nodes of a stage side by side.
using FxChainStages = std::vector<std::vector<FxNodeId>>;

constexpr bool IsFxNode(FxNodeId node) { return node >= 0 && node < kFxNodes; }
constexpr bool IsVolumeNode(FxNodeId node) { return node >= 10 && node < 18; }

// -1 for an id that names no node.
constexpr int GetFxNodePedalType(FxNodeId node) {
  if (!IsFxNode(node)) return -1;
  if (node < 10) return node;
  return IsVolumeNode(node) ? kPedalVolume : (node - 18) % 10;
}

// Chains count from 0; that of a volume stage is its oscillator.
constexpr int GetFxNodeChain(FxNodeId node) {
  if (node < 10) return 0;
  return IsVolumeNode(node) ? node - 10 : (node - 18) / 10 + 1;
}

// -1 when there is no such node.
constexpr FxNodeId GetFxNodeId(int type, int chain) {
  if (type < 0 || type > kPedalVolume || chain < 0 || chain >= kFxChains) return -1;
  if (type == kPedalVolume) return 10 + chain;
  return chain == 0 ? type : type + 10 * chain + 8;
}

}  // namespace zarvine
