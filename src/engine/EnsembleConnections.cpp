// Who hears whom in a block, how much, and in which order the oscillators render.
#include <algorithm>
#include <cmath>

#include "engine/Ensemble.h"

namespace zarvine {

namespace {
// Settles what the oscillators of a block hear of one another before they render.
// ConnectModulationSources hands out the mono buses that links follow, and FindModulatedBlends
// moves each Blend by its links. Connect then clears the old connections, decides who is a routed
// source, and only after that wires the inputs, which read that decision. Order, called by Render,
// turns the same routing into a sequence. Sets of oscillators are bit masks in which bit t is
// oscillator t.
constexpr double kMostBlend = 23;
}  // namespace

// Oscillators whose sound moves parameters of others.
void Ensemble::ConnectModulationSources() {
  mLanes.BeginBlock(mBlock.frames);
  unsigned used = 0;
  for (const ZarvineDSP& engine : mEngines) {
    // An engine that is off follows nobody, so a source that only it listens to gets no mono bus.
    if (engine.params.IsOn(kSlotOscOn)) used |= engine.modulation.routes.followedOscs;
  }
  for (int k = 0; k < kOscillators; ++k) {
    // The shift comes before the `&`: with `used` at 0b101, oscillators 0 and 2 get a bus and the
    // others null.
    LaneBus* const mono = used >> k & 1 ? &mLanes.sources[k].monoMix : nullptr;
    for (ZarvineDSP& engine : mEngines) engine.oscSources[k] = mono;
    // None hears itself: a voice would hear those that happen to render before it.
    mEngines[size_t(k)].oscSources[k] = nullptr;
    // The oscillator itself gets the very bus that the others read from.
    mEngines[size_t(k)].monoMix = mono;
  }
}

void Ensemble::Connect(int soloedTracks) {
  // All are cleared before any is wired, because ConnectInputs leaves the `blendInputs` of sources
  // that don't blend as they are.
  for (ZarvineDSP& engine : mEngines) engine.ClearConnections();
  FindRoutedSources();
  ConnectInputs();
  FindSolo(soloedTracks);
}

void Ensemble::FindRoutedSources() {
  for (int o = 0; o < kOscillators; ++o) {
    PlayedOscillator& played = oscillators[size_t(o)];
    const OscRoutingRecord& routing = played.routing;
    // It takes a target and a way to reach it, but the target needn't be on: one that sends only
    // to an oscillator that is off still counts, and stays out of the master.
    played.routedSource =
        routing.on && routing.sendMask && (routing.UsesFmOrAm() || BlendsIntoOthers(o));
    // Without a tail, IsSilent depends on `active` alone.
    if (played.routedSource) played.tail.Clear();
  }
}

void Ensemble::ConnectInputs() {
  for (int target = 0; target < kOscillators; ++target) {
    ZarvineDSP& engine = mEngines[size_t(target)];
    ExchangeLanes::Target& lanes = mLanes.targets[target];
    engine.dfmInput = engine.afmInput = engine.amInput = nullptr;
    for (int source = 0; source < kOscillators; ++source) {
      const PlayedOscillator& sender = oscillators[size_t(source)];
      const bool sends = SendsTo(source, target);
      const bool modulates = engine.modulation.routes.linkedOscs >> source & 1;
      // The test for `source != target` matters for links only; SendsTo already rules out an
      // oscillator that sends to itself.
      engine.routedSource[source] =
          (sends && sender.routedSource) || (modulates && source != target);
      if (sends && BlendsIntoOthers(source)) ConnectBlend(source, target);
      // Also while nothing comes: notes would sound another way from some block on.
      if (!sends) continue;
      // Several senders may set the same pointer, always to the same lanes of this target, so
      // their order doesn't matter.
      if (sender.routing.dfm) engine.dfmInput = &lanes.dfm;
      if (sender.routing.afm) engine.afmInput = &lanes.afm;
      if (sender.routing.am) engine.amInput = &lanes.am;
    }
  }
}

void Ensemble::ConnectBlend(int source, int target) {
  const OscRoutingRecord& routing = oscillators[size_t(source)].routing;
  const auto& depths = mEngines[size_t(source)].modulation.depths.shared;
  BlendInput& input = mEngines[size_t(target)].blendInputs[source];
  input.lanes = &mLanes.targets[target].blend[source];
  // This is a first estimate, all of the block or nothing. ExpectBlends and FindBlendEnds replace
  // it while the block renders.
  input.soundsUntil = oscillators[size_t(source)].active ? mBlock.frames : 0;
  input.value = routing.blend;
  input.spectralMode = routing.spectralBlend;
  // The depths are those of the source's links to its own Blend, so a target that hears two
  // sources may get different ones from each.
  input.aftertouch = depths[kSharedAftertouch][kSlotBlend];
  input.velocity = depths[kSharedVelocity][kSlotBlend];
  input.keytrack = depths[kSharedKeytrack][kSlotBlend];
  input.flipFlop = depths[kSharedFlipFlop][kSlotBlend];
  input.breath = depths[kSharedBreath][kSlotBlend];
  for (int k = 0; k < kOscillators; ++k) input.osc[k] = depths[kSharedOsc + k][kSlotBlend];
}

void Ensemble::FindSolo(int soloedTracks) {
  mAnySolo = false;
  for (int o = 0; o < kOscillators; ++o) {
    bool& solo = oscillators[size_t(o)].routing.solo;
    // Either kind of Solo is enough: `soloedTracks` of 0b100 solos oscillator 2. The result stays
    // in `routing`, so that must be filled anew in each block or the Solo would stick.
    solo = solo || (soloedTracks >> o & 1);
    mAnySolo |= solo;
  }
}

OscOrder Ensemble::Order(const std::array<int, kMacros>& macroOwners) const {
  OscOrderInput inputs[kOscillators];
  for (int o = 0; o < kOscillators; ++o) {
    const OscRoutingRecord& routing = oscillators[size_t(o)].routing;
    // One that is off keeps the default input.
    if (!routing.on) continue;
    OscOrderInput& input = inputs[o];
    input.on = true;
    input.sendTo = routing.sendMask;
    input.dfm = routing.dfm;
    input.afm = routing.afm;
    input.am = routing.am;
    input.blend = BlendsIntoOthers(o);
    const ModulationRoutes& routes = mEngines[size_t(o)].modulation.routes;
    input.linkSources = routes.followedOscs;
    for (size_t m = 0; m < kMacros; ++m) {
      // Whoever has links from a macro depends on all its owners: links from two macros with
      // owners 0b001 and 0b100 give 0b101.
      if (routes.shared[kSharedMacro + m].count > 0) input.macroSources |= macroOwners[m];
    }
  }
  return ComputeOscillatorOrder(inputs);
}

// ---- Blends

bool Ensemble::BlendsIntoOthers(int oscillator) const {
  const OscLinkDepths& depths = mEngines[size_t(oscillator)].modulation.depths;
  const OscRoutingRecord& routing = oscillators[size_t(oscillator)].routing;
  // A Blend of 0 counts as well if notes can move it, since a single voice may raise it.
  return routing.sendMask && (routing.blend > 0 || depths.IsMovedByNotes(kSlotBlend));
}

bool Ensemble::SendsTo(int source, int target) const {
  const OscRoutingRecord& routing = oscillators[size_t(source)].routing;
  // Only the source is asked whether it is on; a caller that cares about the target must check
  // that itself.
  return source != target && routing.on && (routing.sendMask >> target & 1);
}

void Ensemble::FindModulatedBlends() {
  for (int o = 0; o < kOscillators; ++o) {
    PlayedOscillator& played = oscillators[size_t(o)];
    // Between steps the last motion is held, but it is added in every block. As the sum goes back
    // into `routing.blend`, that needs its plain value again before each call, or the motion would
    // pile up.
    if (mEngines[size_t(o)].stepsDue) played.blendMotion = FindBlendMotion(o);
    played.routing.blend = std::clamp(played.routing.blend + played.blendMotion, 0.0, kMostBlend);
  }
}

// With what all notes share; what differs from note to note is added by the voices that hear it.
double Ensemble::FindBlendMotion(int oscillator) const {
  const ZarvineDSP& engine = mEngines[size_t(oscillator)];
  const Modulation& modulation = engine.modulation;
  if (!modulation.routes.movesBlend) return 0;
  const auto& own = modulation.depths.own;
  const auto& shared = modulation.depths.shared;
  double sum = 0;
  for (int m = 0; m < kMacros; ++m) {
    // Value and modulation are limited as a sum: 0.8 and 0.5 count as 1, not 1.3.
    sum += shared[kSharedMacro + m][kSlotBlend] *
           std::clamp(modulation.macro[m] + modulation.macroModulation[m], -1.0, 1.0);
  }
  for (int l = 0; l < kLfos; ++l) sum += own[kOwnLfo + l][kSlotBlend] * engine.lanes.lfo[l][0];
  for (int k = 0; engine.arp.on && k < 4; ++k) {
    sum += own[kOwnArpLength + k][kSlotBlend] * engine.arpeggiator.OutputAt(k, 0);
  }
  sum += shared[kSharedPitchBend][kSlotBlend] * modulation.pitchBend;
  sum += shared[kSharedModWheel][kSlotBlend] * modulation.modWheel * modulation.modWheelRatio;
  // Depths are parts of the full range: a depth of 0.5 from a macro at 1 moves Blend by 11.5.
  return kMostBlend * sum;
}

}  // namespace zarvine
