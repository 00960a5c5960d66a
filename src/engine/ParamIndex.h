#pragma once

#include "dsp/Slots.h"
#include "engine/fx/FxNodes.h"

namespace zarvine {

// The parameters above the eight oscillator blocks. Pedal parameters are named in the table of
// engine/fx/PedalParameters.cpp; here stand only those that code asks for by itself.
constexpr int kFirstGlobalParam = 2200;
constexpr int kGlobalParams = 1303;

enum GlobalParam : int {
  kParamMasterVolume = 2200,
  kParamMasterCutoff,
  kParamMasterResonance,
  kParamMacro,  // 8
  kParamPitchBendRange = 2211,
  kParamModWheelRatio,
  kParamPolyphony,
  kParamFirstPedal = 2214,  // the 56 of chain 1; chains 2 to 8 follow at kParamFirstPedalCopy
  kParamBitDepth = 2225,
  kParamDelayTime1 = 2253,
  kParamDelayTime2,
  kParamDelayFeedback,
  kParamDelayMix,
  kParamDelaySync,
  kParamReverbDecay = 2259,
  kParamReverbMix = 2261,
  kParamTune = 2351,
  kParamMasterSwing = 2392,
  kParamFirstPedalCopy = 2473,
};
constexpr int kPedalParams = 56;  // of one chain

// First chain-1 parameter of each pedal type, and the end of the last one's.
constexpr int kPedalTypeParams[kPedalTypes + 1] = {2214, 2219, 2225, 2230, 2235, 2239,
                                                   2243, 2248, 2253, 2259, 2270};

// Where in the parameter table something stands. Arguments must be in the ranges told.
namespace ParamIndex {

constexpr int Block(int oscillator, int slot) { return oscillator * kBlockSlots + slot; }

// An oscillator's parameters in the global range. `amount`: 0 speed, 1 note, 2 length, 3 velocity.
constexpr int PerOscArpRandom(int oscillator, int amount) { return 2352 + 4 * oscillator + amount; }
constexpr int PerOscSpectralBlend(int oscillator) { return 2384 + oscillator; }
constexpr int PerOscSampleResample(int oscillator) { return 2393 + oscillator; }
constexpr int PerOscStepTrigger(int oscillator) { return 3495 + oscillator; }

// How much of an oscillator enters a node.
constexpr int RoutingMatrixParam(FxNodeId node, int oscillator) {
  return (node < 10 ? 2270 : node < 18 ? 2321 : 2721) + 8 * node + oscillator;
}

// The node's Sum switch; -1 for nodes 0..9, whose switches are no parameters.
constexpr int RoutingSumParam(FxNodeId node) {
  return node < 10 ? -1 : node < 18 ? 2455 + node : 3407 + node;
}

// What chain-1 parameter `param` is called in the chain that the node belongs to.
constexpr int FxParamForRow(FxNodeId node, int param) {
  const int chain = GetFxNodeChain(node);
  return chain == 0 ? param : param + 259 + kPedalParams * (chain - 1);
}

// The same parameter in chain 1; other parameters than those of pedals stay.
constexpr int FoldOntoChain1(int param) {
  const int copy = param - kParamFirstPedalCopy;
  return copy >= 0 && copy < 7 * kPedalParams ? kParamFirstPedal + copy % kPedalParams : param;
}

// The node whose pedal a parameter belongs to, or -1.
constexpr FxNodeId FxNodeOfParam(int param) {
  const int folded = FoldOntoChain1(param);
  if (folded < kParamFirstPedal || folded >= kParamFirstPedal + kPedalParams) return -1;
  int type = 0;
  while (folded >= kPedalTypeParams[type + 1]) ++type;
  return GetFxNodeId(type, param == folded ? 0 : (param - kParamFirstPedalCopy) / kPedalParams + 1);
}

// A pedal parameter's number within its pedal, as FXBase::SetParam takes it.
constexpr int PedalParam(int param) {
  return FoldOntoChain1(param) - kPedalTypeParams[GetFxNodePedalType(FxNodeOfParam(param))];
}

}  // namespace ParamIndex

}  // namespace zarvine
