// The signal that steps an arpeggiator, for those that something modulates.
#include <algorithm>
#include <cmath>

#include "engine/Ensemble.h"
#include "plugin/links/ModulatedGlobals.h"

namespace zarvine {

void ModulatedGlobals::FindStepTriggers(bool withOscillators) {
  for (int o = 0; o < kOscillators; ++o) {
    Arpeggiator& arpeggiator = mEngines[size_t(o)].arpeggiator;
    if (!arpeggiator.stepTriggerLinked) {
      arpeggiator.stepTriggerValue = 0.5;
      continue;
    }
    const size_t i = size_t(ParamIndex::PerOscStepTrigger(o) - kFirstGlobalParam);
    const auto shared = [&](int source) { return double(mLinks.shared.depth[source][i]); };
    const size_t frames = size_t(mFrames);
    std::vector<double>& lane = arpeggiator.stepTriggerLane;

    const Modulation& player = mEngines[0].modulation;
    for (size_t t = 0; t < frames; ++t) {
      if (t > 0 && player.playerChanges.empty()) {
        lane[t] = lane[0];
        continue;
      }
      const auto values = player.PlayerValues(int(t));
      lane[t] = values[0] * shared(kSharedPitchBend);
      for (int k = 1; k < kPlayerSources; ++k) {
        lane[t] += (2 * values[size_t(k)] - 1) * shared(kSharedPitchBend + k);
      }
    }
    for (int m = 0; m < kMacros; ++m) {
      const double depth = shared(kSharedMacro + m), knob = mEngines[size_t(o)].modulation.macro[m];
      if (!IsLink(depth)) continue;
      const bool moves = mMovedMacros >> m & 1;
      const std::vector<double>& motion = mMacroLanes[size_t(m)];
      for (size_t t = 0; t < frames; ++t) {
        lane[t] += depth * std::clamp(knob + (moves ? motion[t] : 0), -1.0, 1.0);
      }
    }

    for (size_t k = 0; withOscillators && k < kOscillators; ++k) {
      const double depth = shared(kSharedOsc + int(k));
      const std::vector<double>& sound = mEnsemble.oscillators[k].mono;  // of the last block
      if (!IsLink(depth)) continue;
      for (size_t t = 0; t < std::min(frames, sound.size()); ++t) lane[t] += 2 * depth * sound[t];
    }
    for (int source = 0; source < kOwnModSources; ++source) {
      const OwnedLink& link = mLinks.owned.params[source][i];
      const int from = link.Owner();
      if (from < 0) continue;
      const ZarvineDSP& owner = mEngines[size_t(from)];
      const double depth = link.depth;
      if (source < kOwnLfo + kLfos) {
        const double* lfo = owner.lanes.lfo[source - kOwnLfo];
        for (size_t t = 0; t < frames; ++t) lane[t] += depth * lfo[t];
      } else if (owner.arp.on) {
        const auto steps = owner.arpeggiator.StepOutput();
        const double held = owner.arp.outputs[source - kOwnArpLength];
        for (size_t t = 0; t < frames; ++t) {
          const bool moves = source == kOwnArpStep && t < steps.size();
          lane[t] += (2 * (moves ? steps[t] : held) - 1) * depth;
        }
      }
    }
    for (size_t t = 0; t < frames; ++t) lane[t] = std::clamp(lane[t] * 0.5 + 0.5, 0.0, 1.0);
    arpeggiator.stepTriggerValue = lane[0];
  }
}

}  // namespace zarvine
