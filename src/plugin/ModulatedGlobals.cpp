// The parameters above the oscillator blocks with their modulation, block by block.
#include "plugin/ModulatedGlobals.h"

#include <algorithm>
#include <cmath>

#include "engine/ZarvineDSP.h"
#include "engine/fx/PedalBoard.h"
#include "plugin/AudioBlock.h"
#include "plugin/GlobalLinks.h"
#include "plugin/Zarvine.h"

namespace zarvine {

namespace {
constexpr double kEntersPedal = 0.001;  // the least send
constexpr double kArrived = 1e-5;
constexpr double kGlideSeconds = 0.02;
}  // namespace

// What links exist; the block walks only these.
void Zarvine::CollectModulatedGlobals() {
  const int nodes = pedals.UsedNodesRevision();
  if (globals.nodesRevision == nodes && globals.listBuilt.exchange(true)) return;
  globals.listBuilt = true;
  globals.nodesRevision = nodes;
  const auto exists = [&](const OwnedLink& link) { return link.Exists(); };

  globals.macroSourceCount = 0;
  uint8_t movedMacros = 0;
  for (int m = 0; m < kMacros; ++m) {
    for (int source = 0; source < kOwnModSources; ++source) {
      if (!exists(links.owned.macros[source][m])) continue;
      globals.macroSources[size_t(globals.macroSourceCount++)] = {m, source};
      movedMacros |= uint8_t(1 << m);
    }
  }

  globals.count = 0;
  globals.perFrame = false;
  const auto add = [&](int index, FxNodeId node) {
    MovedGlobal& param = globals.params[size_t(globals.count++)];
    param = {};
    param.index = index;
    param.node = node;
    if (node >= 0) param.pedalParam = ParamIndex::PedalParam(index);
    param.min = GetParam(index)->Min();
    param.max = GetParam(index)->Max();
    const size_t i = size_t(index - kFirstGlobalParam);
    const auto linked = [&](int source) { return IsLink(links.shared.depth[source][i]); };
    for (int k = 0; k < 8; ++k) {
      if (linked(kSharedMacro + k) && index != kParamMacro + k) param.macros |= uint8_t(1 << k);
      if (linked(kSharedOsc + k)) param.oscillators |= uint8_t(1 << k);
      if (k < kLfos && exists(links.owned.params[kOwnLfo + k][i])) param.lfos |= uint8_t(1 << k);
      if (k < 4 && exists(links.owned.params[kOwnArpLength + k][i])) param.arps |= uint8_t(1 << k);
    }
    for (int k = 0; k < ModulatedGlobals::kPerformanceSources; ++k) {
      if (linked(kSharedPitchBend + k)) param.performance |= uint8_t(1 << k);
    }
    globals.perFrame |= param.lfos || (param.macros & movedMacros);
  };
  for (int index = kParamMasterCutoff; index < kParamMacro + kMacros; ++index) add(index, -1);
  for (FxNodeId node = 0; node < kFxNodes; ++node) {
    const int type = GetFxNodePedalType(node);
    if (!pedals.IsNodeUsed(node) || type == kPedalVolume) continue;
    for (int p = kPedalTypeParams[type]; p < kPedalTypeParams[type + 1]; ++p) {
      add(ParamIndex::FxParamForRow(node, p), node);
    }
  }

  for (int l = 0; l < kLfos; ++l) {
    unsigned owners = 0;
    for (const OwnedLink& link : links.owned.macros[kOwnLfo + l]) {
      owners |= link.OwnerBit();
    }
    for (const OwnedLink& link : links.owned.params[kOwnLfo + l]) {
      owners |= link.OwnerBit();
    }
    for (int o = 0; o < kOscillators; ++o) {
      engines[size_t(o)].SetLfoExternallyUsed(l, owners >> o & 1);
    }
  }
  for (int o = 0; o < kOscillators; ++o) {
    const size_t i = size_t(ParamIndex::PerOscStepTrigger(o) - kFirstGlobalParam);
    bool linked = false;
    for (const auto& depths : links.shared.depth) linked |= IsLink(depths[i]);
    for (const auto& row : links.owned.params) linked |= exists(row[i]);
    engines[size_t(o)].arpeggiator.stepTriggerLinked = linked;
  }
}

// ---- Values

double Zarvine::ModulatedValue(const MovedGlobal& param, double base, int oscillator,
                               int frame) const {
  const Modulation& source = engines[size_t(oscillator)].modulation;
  const size_t i = size_t(param.index - kFirstGlobalParam);
  const auto& depth = links.shared.depth;
  double travel = 0;
  const auto forEach = [](uint8_t mask, auto&& use) {
    for (unsigned bits = mask; bits; bits &= bits - 1) use(__builtin_ctz(bits));
  };
  forEach(param.macros, [&](int m) {
    const double moved =
        block.movedMacros >> m & 1 ? block.macroLanes[size_t(m)][size_t(frame)] : 0;
    travel += depth[kSharedMacro + m][i] * std::clamp(source.macro[m] + moved, -1.0, 1.0);
  });
  const double performance[] = {source.pitchBend,  source.modWheel, source.velocity,
                                source.aftertouch, source.keytrack, source.flipFlop,
                                source.breath};
  forEach(param.performance,
          [&](int k) { travel += depth[kSharedPitchBend + k][i] * performance[k]; });
  forEach(param.oscillators, [&](int k) {
    travel += depth[kSharedOsc + k][i] * ensemble.oscillators[size_t(k)].sourceValue * 10;
  });
  forEach(param.lfos, [&](int l) {
    const OwnedLink& link = links.owned.params[kOwnLfo + l][i];
    const int owner = link.Owner();
    if (owner < 0) return;
    travel += link.depth * engines[size_t(owner)].lanes.lfo[l][frame];
  });
  forEach(param.arps, [&](int k) {
    const OwnedLink& link = links.owned.params[kOwnArpLength + k][i];
    const int owner = link.Owner();
    if (owner >= 0) travel += link.depth * engines[size_t(owner)].arp.outputs[k];
  });
  return std::clamp(base + travel * (param.max - param.min), param.min, param.max);
}

// Master Cutoff, Master Reso and the macros glide to their knobs, over some 20 ms or at once.
void Zarvine::UpdateMasterAndMacroGlobals(bool atOnce) {
  const int source = ensemble.FirstAudible();
  const double frames = kGlideSeconds * engines[0].sampleRate;
  const double blockPart = 1 - std::exp(-block.frames / frames);
  for (size_t i = 0; i < globals.smoothed.size(); ++i) {
    const MovedGlobal& param = globals.params[i];
    const double knob = ParamValue(param.index);
    double& base = globals.smoothed[i];
    const double way = knob - base;
    const bool arrives = atOnce || std::abs(way) < kArrived;
    if (arrives) base = knob;
    if (param.index >= kParamMacro) {
      if (!arrives) base += way * blockPart;
      const double value = ModulatedValue(param, base, source, 0);
      for (ZarvineDSP& engine : engines) engine.modulation.macro[param.index - kParamMacro] = value;
      continue;
    }
    // These two move from frame to frame: steps would be heard, and differ with the buffer's size.
    const double value = ModulatedValue(param, base, source, 0);
    const bool moves = !atOnce && (!arrives || param.IsPerFrame());
    double* const lane = globals.moves[i].data();
    for (int frame = 0; moves && frame < block.frames; ++frame) {
      lane[frame] = ModulatedValue(param, base, source, frame) - value;
      base += (knob - base) / frames;
    }
    for (ZarvineDSP& engine : engines) {
      const bool isCutoff = param.index == kParamMasterCutoff;
      (isCutoff ? engine.masterCutoff : engine.masterResonance) = value;
      (isCutoff ? engine.lanes.masterCutoff : engine.lanes.masterResonance) =
          moves ? lane : nullptr;
    }
  }
}

// Gives the pedals their parameters' values at a frame: those that everybody is heard through, or
// those of one routed source.
void Zarvine::UpdateModulatedFx(int routedSource, int frame) {
  uint32_t sounding = 0;
  for (int o = 0; o < kOscillators; ++o) {
    const FxOscillator& oscillator = ensemble.pedalInputs[size_t(o)];
    if (!oscillator.modulator && (oscillator.active || oscillator.level >= kTailEnd)) {
      sounding |= 1u << o;
    }
  }
  if (routedSource >= 0) sounding = 1u << routedSource;
  const int source = routedSource >= 0 ? routedSource : ensemble.FirstAudible();

  globals.pedalChanges.count = 0;
  for (size_t i = globals.smoothed.size(); i < size_t(globals.count); ++i) {
    const MovedGlobal& param = globals.params[i];
    if (frame > 0 && !param.IsPerFrame()) continue;
    FxParamChange change;
    change.node = param.node;
    change.pedalParam = param.pedalParam;
    change.shared = routedSource < 0 && pedals.Sum(param.node);
    for (int o = 0; !change.shared && o < kOscillators; ++o) {
      if ((sounding >> o & 1) && pedals.Send(param.node, o) > kEntersPedal) {
        change.oscillatorMask |= 1u << o;
      }
    }
    if (!change.shared && !change.oscillatorMask) continue;
    change.value = ModulatedValue(param, ParamValue(param.index), source, frame);
    globals.pedalChanges.Add(change);
  }
  pedals.ApplyFxParamChanges(globals.pedalChanges);
}

}  // namespace zarvine
