#include "plugin/links/ModulatedGlobals.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "dsp/FrameMath.h"
#include "dsp/SourceOrder.h"
#include "engine/Ensemble.h"

namespace zarvine {

namespace {
constexpr double kArrived = 1e-7;
constexpr double kGlideSeconds = 0.02;
constexpr int kMacroFrames = 256;  // curves move their knobs as often
constexpr size_t kFirstMacro = kParamMacro - kParamMasterCutoff;  // of `params`
}  // namespace

ModulatedGlobals::ModulatedGlobals(std::span<const iplug::IParam> params, const GlobalLinks& links,
                                   std::array<ZarvineDSP, kOscillators>& engines,
                                   PedalBoard& pedals, const Ensemble& ensemble)
    : mParams(params), mLinks(links), mEngines(engines), mPedals(pedals), mEnsemble(ensemble) {}

void ModulatedGlobals::FitBuffers(int frames) {
  for (std::vector<double>& lane : mMoves) GrowTo(frames, lane);
  for (std::vector<double>& lane : mMacroLanes) GrowTo(frames, lane);
}

void ModulatedGlobals::BeginBlock(int frames, uint64_t clock) {
  mFrames = frames;
  mClock = clock;
  mThroughPedalsBefore = std::exchange(mThroughPedals, 0);
}

void ModulatedGlobals::Collect() {
  const int nodes = mPedals.UsedNodesRevision();
  if (mNodesRevision == nodes && mListBuilt.exchange(true)) return;
  mListBuilt = true;
  mNodesRevision = nodes;
  movingOscillators = 0;
  CollectMacroSources();
  count = 0;
  perFrame = movesSteps = playerSteps = false;
  for (int index = kParamMasterCutoff; index < kParamMacro + kMacros; ++index) Add(index, -1);
  std::array<unsigned, kMacros> movers;
  for (size_t m = 0; m < kMacros; ++m) movers[m] = params[kFirstMacro + m].macros;
  mMacroOrder = OrderBySources(movers);
  for (FxNodeId node = 0; node < kFxNodes; ++node) {
    const int type = GetFxNodePedalType(node);
    if (!mPedals.IsNodeUsed(node) || type == kPedalVolume) continue;
    for (int p = kPedalTypeParams[type]; p < kPedalTypeParams[type + 1]; ++p) {
      Add(ParamIndex::FxParamForRow(node, p), node);
    }
  }
  CollectStepTriggers();
  TellWhoseLfosAreUsed();
}

void ModulatedGlobals::CollectMacroSources() {
  macroSourceCount = 0;
  sourcedMacros = 0;
  for (int m = 0; m < kMacros; ++m) {
    for (int source = 0; source < kOwnModSources; ++source) {
      const unsigned owner = mLinks.owned.macros[source][m].OwnerBit();
      if (!owner) continue;
      movingOscillators |= uint8_t(owner);
      macroSources[size_t(macroSourceCount++)] = {m, source};
      sourcedMacros |= uint8_t(1 << m);
    }
  }
}

void ModulatedGlobals::Add(int index, FxNodeId node) {
  MovedGlobal& param = params[size_t(count++)];
  param = {};
  param.index = index;
  param.node = node;
  if (node >= 0) param.pedalParam = ParamIndex::PedalParam(index);
  param.min = mParams[size_t(index)].Min();
  param.max = mParams[size_t(index)].Max();

  const size_t i = size_t(index - kFirstGlobalParam);
  const auto shared = [&](int source) { return IsLink(mLinks.shared.depth[source][i]); };
  const auto owned = [&](int source) {
    const unsigned owner = mLinks.owned.params[source][i].OwnerBit();
    movingOscillators |= uint8_t(owner);
    return owner != 0;
  };
  for (int k = 0; k < 8; ++k) {
    const uint8_t bit = uint8_t(1 << k);
    if (shared(kSharedMacro + k) && index != kParamMacro + k) param.macros |= bit;
    if (shared(kSharedOsc + k)) param.oscillators |= bit;
    if (k < kLfos && owned(kOwnLfo + k)) param.lfos |= bit;
    if (k < 4 && owned(kOwnArpLength + k)) param.arps |= bit;
    if (k < kPlayerSources && shared(kSharedPitchBend + k)) param.performance |= bit;
  }

  movingOscillators |= param.oscillators;
  const bool followsSourced = param.macros & sourcedMacros;
  const bool isMacro = index >= kParamMacro && node < 0;
  perFrame |= param.lfos || param.arps || followsSourced;
  movesSteps |= param.oscillators || (isMacro && (followsSourced || param.lfos || param.arps));
  playerSteps |= param.performance != 0;
}

void ModulatedGlobals::TellWhoseLfosAreUsed() {
  for (int l = 0; l < kLfos; ++l) {
    unsigned owners = 0;
    for (const OwnedLink& link : mLinks.owned.macros[kOwnLfo + l]) owners |= link.OwnerBit();
    for (const OwnedLink& link : mLinks.owned.params[kOwnLfo + l]) owners |= link.OwnerBit();
    for (int o = 0; o < kOscillators; ++o) {
      mEngines[size_t(o)].SetLfoExternallyUsed(l, owners >> o & 1);
    }
  }
}

// The oscillators whose LFOs move each macro, a bit for each.
std::array<int, kMacros> ModulatedGlobals::MacroOwners() const {
  std::array<int, kMacros> owners{};
  for (int i = 0; i < macroSourceCount; ++i) {
    const auto [macro, source] = macroSources[size_t(i)];
    if (source >= kOwnLfo + kLfos) continue;
    owners[size_t(macro)] |= int(mLinks.owned.macros[source][macro].OwnerBit());
  }
  return owners;
}

// ---- Values

double ModulatedGlobals::ModulatedValue(const MovedGlobal& param, double base, int oscillator,
                                        int frame) const {
  const Modulation& source = mEngines[size_t(oscillator)].modulation;
  const size_t i = size_t(param.index - kFirstGlobalParam);
  const auto& depth = mLinks.shared.depth;
  double travel = 0;
  const auto forEach = [](uint8_t mask, auto&& use) {
    for (unsigned bits = mask; bits; bits &= bits - 1) use(__builtin_ctz(bits));
  };
  forEach(param.macros, [&](int m) {
    const double moved = mMovedMacros >> m & 1 ? mMacroLanes[size_t(m)][size_t(frame)] : 0;
    travel += depth[kSharedMacro + m][i] * std::clamp(source.macro[m] + moved, -1.0, 1.0);
  });
  const auto player = source.PlayerValues(frame);
  forEach(param.performance,
          [&](int k) { travel += depth[kSharedPitchBend + k][i] * player[size_t(k)]; });
  forEach(param.oscillators, [&](int k) {
    travel += depth[kSharedOsc + k][i] * mEnsemble.oscillators[size_t(k)].sourceValue * 10;
  });
  forEach(param.lfos, [&](int l) {
    const OwnedLink& link = mLinks.owned.params[kOwnLfo + l][i];
    const int owner = link.Owner();
    if (owner < 0) return;
    travel += link.depth * mEngines[size_t(owner)].lanes.lfo[l][frame];
  });
  forEach(param.arps, [&](int k) {
    const OwnedLink& link = mLinks.owned.params[kOwnArpLength + k][i];
    const int owner = link.Owner();
    if (owner >= 0) travel += link.depth * mEngines[size_t(owner)].arpeggiator.OutputAt(k, frame);
  });
  return std::clamp(base + travel * (param.max - param.min), param.min, param.max);
}

unsigned ModulatedGlobals::GlidingMacros() const {
  unsigned gliding = 0;
  for (int m = 0; m < kMacros; ++m) {
    const double way = Knob(kParamMacro + m) - mSmoothed[kFirstMacro + size_t(m)];
    gliding |= unsigned(std::abs(way) >= kArrived) << m;
  }
  return gliding;
}

int ModulatedGlobals::FramesToMacroStep(int most) const {
  for (unsigned left = GlidingMacros(); left; left &= left - 1) {
    const int wait = mMacroWaits[size_t(__builtin_ctz(left))];
    most = std::min(most, wait > 0 ? wait : kMacroFrames);
  }
  return most;
}

// Macros, Master Cutoff and Master Reso glide to their knobs, over some 20 ms or at once.
void ModulatedGlobals::MoveMacros(bool silent) {
  const int source = mEnsemble.FirstAudible();
  const double frames = kGlideSeconds * mEngines[0].sampleRate;
  unsigned gliding = silent ? 0 : GlidingMacros();
  const unsigned hands = silent ? 0 : mEngines[size_t(source)].modulation.MovingHands();
  for (size_t m : mMacroOrder) {  // moved by another macro or by a hand
    const MovedGlobal& param = params[kFirstMacro + m];
    if (param.macros & gliding || param.performance & hands) gliding |= 1u << m;
  }
  for (ZarvineDSP& engine : mEngines) {  // what moved since the last step, in buffers of any size
    uint8_t& moved = engine.modulation.glidingMacros;
    moved = uint8_t(gliding | (silent || engine.stepsDue ? 0 : moved));
  }
  for (size_t m : mMacroOrder) {
    const size_t i = kFirstMacro + m;
    const MovedGlobal& param = params[i];
    const double knob = Knob(param.index), way = knob - mSmoothed[i];
    int& wait = mMacroWaits[m];
    if (silent || std::abs(way) < kArrived) {
      mSmoothed[i] = knob;
      wait = 0;
    } else if (wait <= 0) {
      wait = kMacroFrames;
      mSmoothed[i] += way * (1 - std::exp(-wait / frames));
      if (std::abs(knob - mSmoothed[i]) < kArrived) mSmoothed[i] = knob;
    }
    wait -= mFrames;
    const bool moves = param.performance || param.oscillators || param.IsPerFrame();
    if (moves && !mEngines[0].stepsDue && !silent) continue;
    const double value = ModulatedValue(param, mSmoothed[i], source, 0);
    for (ZarvineDSP& engine : mEngines) engine.modulation.macro[m] = value;
  }
}

// These two move from frame to frame: steps would be heard, and differ with the buffer's size.
void ModulatedGlobals::MoveMaster(bool silent, bool moves) {
  const int source = mEnsemble.FirstAudible();
  const double frames = kGlideSeconds * mEngines[0].sampleRate;
  for (size_t i = 0; i < mMoves.size(); ++i) {
    const MovedGlobal& param = params[i];
    const double knob = Knob(param.index);
    double& base = mSmoothed[i];
    const bool arrived = silent || std::abs(knob - base) < kArrived;
    if (arrived) base = knob;
    const auto valueAt = [&](int frame) {  // voices add it up with their links
      return RoundForSums(ModulatedValue(param, base, source, frame));
    };
    const double value = valueAt(0);
    const bool isPlayed =
        param.performance && !mEngines[size_t(source)].modulation.playerChanges.empty();
    const bool isLane = moves && (!arrived || param.IsPerFrame() || isPlayed);
    double* const lane = mMoves[i].data();
    for (int frame = 0; isLane && frame < mFrames; ++frame) {
      lane[frame] = valueAt(frame);
      base += (knob - base) / frames;
      if (std::abs(knob - base) < kArrived) base = knob;
    }
    for (ZarvineDSP& engine : mEngines) {
      const bool isCutoff = param.index == kParamMasterCutoff;
      (isCutoff ? engine.masterCutoff : engine.masterResonance) = isLane ? 0 : value;
      (isCutoff ? engine.lanes.masterCutoff : engine.lanes.masterResonance) =
          isLane ? lane : nullptr;
    }
  }
}

void ModulatedGlobals::MovePedals(int routedSource, int frame) {
  const auto isPlayed = [](const ZarvineDSP& engine) {
    return !engine.modulation.playerChanges.empty();
  };
  if (frame >= kFxStepFrames && !perFrame &&
      std::none_of(mEngines.begin(), mEngines.end(), isPlayed))
    return;

  uint32_t sounding = 0, beginning = 0;
  for (int o = 0; o < kOscillators; ++o) {
    if (mEnsemble.oscillators[size_t(o)].begins) beginning |= (1u | 1u << kOscillators) << o;
    sounding |= unsigned(mEnsemble.pedalInputs[size_t(o)].IsHeard()) << o;
  }
  if (routedSource >= 0) sounding = 1u << routedSource;
  const uint32_t users = routedSource >= 0 ? sounding << kOscillators : sounding;
  mThroughPedals |= users;
  const bool isStep = (mClock + uint64_t(frame)) % kFxStepFrames == 0 ||
                      (frame == 0 && (users & (beginning | ~mThroughPedalsBefore)));
  const int source = routedSource >= 0 ? routedSource : mEnsemble.FirstAudible();

  mPedalChanges.count = 0;
  for (size_t i = mSmoothed.size(); i < size_t(count); ++i) {
    const MovedGlobal& param = params[i];
    const bool moves = param.IsPerFrame() || param.performance;
    if (moves ? !isStep : frame > 0) continue;
    FxParamChange change;
    change.node = param.node;
    change.pedalParam = param.pedalParam;
    change.shared = routedSource < 0 && mPedals.Sum(param.node);
    if (!change.shared) change.oscillatorMask = sounding & mPedals.Entering(param.node);
    if (!change.shared && !change.oscillatorMask) continue;
    change.value = ModulatedValue(param, Knob(param.index), source, frame);
    change.swings = param.lfos | param.arps | (param.macros & sourcedMacros);
    mPedalChanges.Add(change);
  }
  mPedals.ApplyFxParamChanges(mPedalChanges, frame);
}

}  // namespace zarvine
