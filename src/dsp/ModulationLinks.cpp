#include "dsp/ModulationLinks.h"

namespace zarvine {

namespace {
void Collect(const iplug::Relaxed<double>* depths, SlotList& list, uint8_t* sourcesOfSlot,
             int sourceBit) {
  list.count = 0;
  for (int slot = 0; slot < kModulationSlots; ++slot) {
    if (!(std::abs(depths[slot]) > kLinkThreshold)) continue;
    list.Add(slot);
    if (sourcesOfSlot) sourcesOfSlot[slot] |= uint8_t(1 << sourceBit);
  }
}
}  // namespace

void ModulationRoutes::Rebuild(const OscLinkDepths& depths) {
  for (int slot = 0; slot < kModulationSlots; ++slot) macros[slot] = lfos[slot] = oscs[slot] = 0;
  for (int i = 0; i < kOwnModSources; ++i) {
    const bool isLfo = i < kOwnLfo + kLfos;
    Collect(depths.own[i], own[i], isLfo ? lfos : nullptr, i);
  }
  for (int i = 0; i < kSharedModSources; ++i) {
    const bool isMacro = i < kSharedMacro + kMacros, isOsc = i >= kSharedOsc;
    Collect(depths.shared[i], shared[i],
            isMacro ? macros
            : isOsc ? oscs
                    : nullptr,
            isOsc ? i - kSharedOsc : i);
  }
}

bool OscLinkDepths::IsMovedByNotes(int slot) const {
  for (int source = kSharedVelocity; source <= kSharedBreath; ++source) {
    if (std::abs(shared[source][slot]) > kLinkThreshold) return true;
  }
  return false;
}

void Modulation::RebuildRoutes() {
  routesDirty = false;
  routes.Rebuild(depths);
}

double Modulation::Offset(int slot) const {
  return lfoSum[slot] + macroSum[slot] + arpSum[slot] + SharedOffset(slot);
}

double Modulation::SharedOffset(int slot) const {
  const auto depth = [&](int source) { return double(depths.shared[source][slot]); };
  double offset = pitchBend * depth(kSharedPitchBend);
  offset += modWheel * modWheelRatio * depth(kSharedModWheel);
  offset += velocity * depth(kSharedVelocity);
  offset += aftertouch * depth(kSharedAftertouch);
  offset += keytrack * depth(kSharedKeytrack);
  offset += flipFlop * depth(kSharedFlipFlop);
  offset += breath * depth(kSharedBreath);
  for (int k = 0; k < kOscillators; ++k) {
    const double d = depth(kSharedOsc + k);
    if (std::abs(d) > kLinkThreshold) offset += d * osc[k] * 10;
  }
  return offset;
}

}  // namespace zarvine
