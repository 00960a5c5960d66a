// How much each oscillator blends into those that it feeds.
#include <algorithm>
#include <cmath>

#include "engine/ZarvineDSP.h"
#include "plugin/AudioBlock.h"
#include "plugin/Zarvine.h"

namespace zarvine {

namespace {
constexpr double kMostBlend = 23;
}

bool Zarvine::IsBlendModulated(int oscillator) const {
  const auto& depths = engines[size_t(oscillator)].modulation.depths.shared;
  for (int source :
       {kSharedVelocity, kSharedAftertouch, kSharedKeytrack, kSharedFlipFlop, kSharedBreath}) {
    if (std::abs(depths[source][kSlotBlend]) > kLinkThreshold) return true;
  }
  return false;
}

bool Zarvine::BlendsIntoOthers(int oscillator) const {
  const OscRoutingRecord& routing = block.oscillators[size_t(oscillator)].routing;
  return routing.sendMask && (routing.blend > 0 || IsBlendModulated(oscillator));
}

bool Zarvine::SendsTo(int source, int target) const {
  const OscRoutingRecord& routing = block.oscillators[size_t(source)].routing;
  return source != target && routing.on && (routing.sendMask >> target & 1);
}

void Zarvine::FindModulatedBlends() {
  for (int o = 0; o < kOscillators; ++o) {
    block.oscillators[size_t(o)].routing.blend = ComputeModulatedBlend(o);
  }
}

// With what all notes share; what differs from note to note is added by the voices that hear it.
double Zarvine::ComputeModulatedBlend(int oscillator) const {
  const ZarvineDSP& engine = engines[size_t(oscillator)];
  const Modulation& modulation = engine.modulation;
  const auto& own = modulation.depths.own;
  const auto& shared = modulation.depths.shared;
  double sum = 0;
  for (int m = 0; m < kMacros; ++m) {
    sum += shared[kSharedMacro + m][kSlotBlend] *
           std::clamp(modulation.macro[m] + modulation.macroModulation[m], -1.0, 1.0);
  }
  for (int l = 0; l < kLfos; ++l) sum += own[kOwnLfo + l][kSlotBlend] * engine.lfoOutput[l];
  for (int k = 0; engine.arp.on && k < 4; ++k) {
    sum += own[kOwnArpLength + k][kSlotBlend] * engine.arp.outputs[k];
  }
  sum += shared[kSharedPitchBend][kSlotBlend] * modulation.pitchBend;
  sum += shared[kSharedModWheel][kSlotBlend] * modulation.modWheel * modulation.modWheelRatio;
  const double knob = ParamValue(ParamIndex::Block(oscillator, kSlotBlend));
  return std::clamp(knob + kMostBlend * sum, 0.0, kMostBlend);
}

}  // namespace zarvine
