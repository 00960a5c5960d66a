// The signal that steps an arpeggiator, for those that something modulates.
#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/Ensemble.h"
#include "plugin/links/ModulatedGlobals.h"

namespace zarvine {

namespace {
constexpr int kLeastStepFrames = 16;  // a key's queues hold as many notes of a block
}  // namespace

void ModulatedGlobals::CollectStepTriggers() {
  const auto lastSource = macroSources.begin() + macroSourceCount;
  const bool arpsMoveMacros =
      std::any_of(macroSources.begin(), lastSource,
                  [](const MacroSource& moved) { return moved.source >= kOwnArpLength; });
  stepsTriggerSteps = false;
  triggeringOscillators = 0;
  for (int o = 0; o < kOscillators; ++o) {
    const size_t i = size_t(ParamIndex::PerOscStepTrigger(o) - kFirstGlobalParam);
    bool linked = false;
    for (int source = 0; source < kSharedModSources; ++source) {
      if (!IsLink(mLinks.shared.depth[source][i])) continue;
      linked = true;
      if (source >= kSharedOsc) triggeringOscillators |= uint8_t(1 << (source - kSharedOsc));
      const bool isMacro = source < kSharedMacro + kMacros;
      stepsTriggerSteps |= source == kSharedFlipFlop || (isMacro && arpsMoveMacros);
    }
    for (int source = 0; source < kOwnModSources; ++source) {
      const unsigned owner = mLinks.owned.params[source][i].OwnerBit();
      if (!owner) continue;
      movingOscillators |= uint8_t(owner);
      linked = true;
      stepsTriggerSteps |= source >= kOwnArpLength;
    }
    mEngines[size_t(o)].arpeggiator.stepTriggerLinked = linked;
  }
  movingOscillators |= triggeringOscillators;
  // Arpeggiators that trigger themselves would play a note in every frame.
  for (ZarvineDSP& engine : mEngines) {
    engine.arpeggiator.triggerPause = stepsTriggerSteps ? kLeastStepFrames : 0;
  }
  movesSteps |= triggeringOscillators != 0;  // which keeps blocks shorter than mHeard
}

// Takes over the oscillators' last block.
void ModulatedGlobals::FollowHeard() {
  const int heard = std::exchange(mHeardFrames, mFrames);
  for (unsigned left = triggeringOscillators; left; left &= left - 1) {
    const size_t o = size_t(__builtin_ctz(left));
    for (int t = 0; t < heard; ++t) {
      const uint64_t clock = mClock - uint64_t(heard - t);
      mHeard[o][clock % kStepFrames] = mEnsemble.oscillators[o].mono[size_t(t)];
    }
  }
}

void ModulatedGlobals::FindStepTriggers(int first, int last, bool withOscillators) {
  const size_t begin = size_t(first), end = size_t(last);
  for (int o = 0; o < kOscillators; ++o) {
    Arpeggiator& arpeggiator = mEngines[size_t(o)].arpeggiator;
    if (!arpeggiator.stepTriggerLinked) {
      if (arpeggiator.stepTriggerValue == 0.5) continue;
      arpeggiator.stepTriggerValue = 0.5;
      std::fill(arpeggiator.stepTriggerLane.begin(), arpeggiator.stepTriggerLane.end(), 0.0);
      continue;
    }
    const size_t i = size_t(ParamIndex::PerOscStepTrigger(o) - kFirstGlobalParam);
    const auto shared = [&](int source) { return double(mLinks.shared.depth[source][i]); };
    std::vector<double>& lane = arpeggiator.stepTriggerLane;

    const Modulation& player = mEngines[0].modulation;
    std::fill(lane.begin() + first, lane.begin() + last, 0.0);
    for (int k = 0; k < kPlayerSources; ++k) {
      const double depth = shared(kSharedPitchBend + k);
      if (!IsLink(depth)) continue;
      double value = 0;
      auto change = player.playerChanges.begin();
      for (size_t t = begin; t < end; ++t) {
        const auto next = std::find_if(change, player.playerChanges.end(),
                                       [&](const auto& c) { return c.frame > int(t); });
        if (t == begin || next != change) value = player.PlayerValue(kSharedPitchBend + k, int(t));
        change = next;
        lane[t] += depth * (k == 0 ? value : 2 * value - 1);
      }
    }
    for (int m = 0; m < kMacros; ++m) {
      const double depth = shared(kSharedMacro + m), knob = mEngines[size_t(o)].modulation.macro[m];
      if (!IsLink(depth)) continue;
      const bool moves = mMovedMacros >> m & 1;
      const std::vector<double>& motion = mMacroLanes[size_t(m)];
      for (size_t t = begin; t < end; ++t) {
        lane[t] += depth * std::clamp(knob + (moves ? motion[t] : 0), -1.0, 1.0);
      }
    }

    for (size_t k = 0; withOscillators && k < kOscillators; ++k) {
      const double depth = shared(kSharedOsc + int(k));
      if (!IsLink(depth)) continue;
      for (size_t t = begin; t < end; ++t) {
        lane[t] += 2 * depth * mHeard[k][(mClock + t) % kStepFrames];
      }
    }
    for (int source = 0; source < kOwnModSources; ++source) {
      const OwnedLink& link = mLinks.owned.params[source][i];
      const int from = link.Owner();
      if (from < 0) continue;
      const ZarvineDSP& owner = mEngines[size_t(from)];
      const double depth = link.depth;
      if (source < kOwnLfo + kLfos) {
        const double* lfo = owner.lanes.lfo[source - kOwnLfo];
        for (size_t t = begin; t < end; ++t) lane[t] += depth * lfo[t];
      } else if (owner.arp.on) {
        const int output = source - kOwnArpLength;
        for (size_t t = begin; t < end; ++t) {
          lane[t] += (2 * owner.arpeggiator.OutputAt(output, int(t)) - 1) * depth;
        }
      }
    }
    for (size_t t = begin; t < end; ++t) lane[t] = std::clamp(lane[t] * 0.5 + 0.5, 0.0, 1.0);
    if (first == 0) arpeggiator.stepTriggerValue = lane[0];
  }
}

}  // namespace zarvine
