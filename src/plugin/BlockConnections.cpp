// Who hears whom in an audio block, and in which order the oscillators render.
#include <algorithm>

#include "engine/OscillatorOrder.h"
#include "engine/ZarvineDSP.h"
#include "plugin/AudioBlock.h"
#include "plugin/GlobalLinks.h"
#include "plugin/ModulatedGlobals.h"
#include "plugin/Zarvine.h"

namespace zarvine {

// Allocates for the longest block so far.
void Zarvine::FitBlockBuffers(int frames) {
  int capacity = frames;
  for (const ZarvineDSP& engine : engines) capacity = std::max(capacity, engine.blockCapacity);
  for (ZarvineDSP& engine : engines) {
    if (engine.blockCapacity != capacity) engine.SetBlockCapacity(capacity);
  }
  if (block.lanes.Capacity() < capacity) block.lanes.SetCapacity(capacity);
  block.Grow(capacity);
  for (std::vector<double>& lane : globals.moves) GrowTo(capacity, lane);
}

// Oscillators whose sound moves parameters of others.
void Zarvine::ConnectModulationSources() {
  for (int k = 0; k < kOscillators; ++k) {
    const bool used = std::any_of(engines.begin(), engines.end(), [&](const ZarvineDSP& engine) {
      return engine.params.IsOn(kSlotOscOn) &&
             engine.modulation.routes.shared[kSharedOsc + k].count > 0;
    });
    LaneBus* mono = used ? &block.lanes.sources[k].monoMix : nullptr;
    engines[size_t(k)].monoMix = mono;
    for (ZarvineDSP& engine : engines) engine.SetSourceBuffer(k, mono);
  }
}

void Zarvine::ClearConnections() {
  for (ZarvineDSP& engine : engines) engine.ClearConnections();
}

void Zarvine::FindRoutedSources() {
  for (int o = 0; o < kOscillators; ++o) {
    PlayedOscillator& played = block.oscillators[size_t(o)];
    const OscRoutingRecord& routing = played.routing;
    played.routedSource =
        routing.on && routing.sendMask && (routing.UsesFmOrAm() || BlendsIntoOthers(o));
    if (played.routedSource) played.tail.Clear();
  }
}

void Zarvine::ConnectInputs() {
  for (int target = 0; target < kOscillators; ++target) {
    ZarvineDSP& engine = engines[size_t(target)];
    ExchangeLanes::Target& lanes = block.lanes.targets[target];
    engine.dfmInput = engine.afmInput = engine.amInput = nullptr;
    for (int source = 0; source < kOscillators; ++source) {
      const PlayedOscillator& sender = block.oscillators[size_t(source)];
      const bool sends = SendsTo(source, target);
      const bool modulates = engine.modulation.routes.shared[kSharedOsc + source].count > 0;
      engine.routedSource[source] =
          (sends && sender.routedSource) || (modulates && source != target);
      if (sends && BlendsIntoOthers(source)) ConnectBlend(source, target);
      if (!sends || !sender.active) continue;
      if (sender.routing.dfm) engine.dfmInput = &lanes.dfm;
      if (sender.routing.afm) engine.afmInput = &lanes.afm;
      if (sender.routing.am) engine.amInput = &lanes.am;
    }
  }
}

void Zarvine::ConnectBlend(int source, int target) {
  const OscRoutingRecord& routing = block.oscillators[size_t(source)].routing;
  const auto& depths = engines[size_t(source)].modulation.depths.shared;
  BlendInput& input = engines[size_t(target)].blendInputs[source];
  input.lanes = &block.lanes.targets[target].blend[source];
  input.sounds = block.oscillators[size_t(source)].active;
  input.value = routing.blend;
  input.spectralMode = routing.spectralBlend;
  input.aftertouch = depths[kSharedAftertouch][kSlotBlend];
  input.velocity = depths[kSharedVelocity][kSlotBlend];
  input.keytrack = depths[kSharedKeytrack][kSlotBlend];
  input.flipFlop = depths[kSharedFlipFlop][kSlotBlend];
  input.breath = depths[kSharedBreath][kSlotBlend];
  for (int k = 0; k < kOscillators; ++k) input.osc[k] = depths[kSharedOsc + k][kSlotBlend];
}

void Zarvine::FindSolo() {
  block.anySolo = false;
  for (int o = 0; o < kOscillators; ++o) {
    bool& solo = block.oscillators[size_t(o)].routing.solo;
    solo = solo || IsTrackSoloed(o);
    block.anySolo |= solo;
  }
}

OscOrder Zarvine::OrderOscillators() const {
  OscOrderInput inputs[kOscillators];
  for (int o = 0; o < kOscillators; ++o) {
    const OscRoutingRecord& routing = block.oscillators[size_t(o)].routing;
    if (!routing.on) continue;
    OscOrderInput& input = inputs[o];
    input.on = true;
    input.sendTo = routing.sendMask;
    input.dfm = routing.dfm;
    input.afm = routing.afm;
    input.am = routing.am;
    input.blend = BlendsIntoOthers(o);
    const ModulationRoutes& routes = engines[size_t(o)].modulation.routes;
    for (int k = 0; k < kOscillators; ++k) {
      if (routes.shared[kSharedOsc + k].count > 0) input.linkSources |= 1 << k;
    }
    for (int i = 0; i < globals.macroSourceCount; ++i) {
      const auto [macro, source] = globals.macroSources[size_t(i)];
      if (source < kOwnLfo + kLfos && routes.shared[kSharedMacro + macro].count > 0) {
        input.macroSources |= int(links.owned.macros[source][macro].OwnerBit());
      }
    }
  }
  return ComputeOscillatorOrder(inputs);
}

}  // namespace zarvine
