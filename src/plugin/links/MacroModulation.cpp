// What the oscillators' LFOs and arpeggiators add to the macros.
#include <algorithm>
#include <cmath>

#include "engine/Ensemble.h"
#include "plugin/links/ModulatedGlobals.h"

namespace zarvine {

// Arpeggiators whose steps something triggers need that signal first, and it may come from others.
void ModulatedGlobals::RunArpeggiators(bool withOscillators) {
  const auto isTriggered = [](const ZarvineDSP& engine) {
    return engine.arp.on && engine.arpeggiator.stepTriggerLinked;
  };
  for (ZarvineDSP& engine : mEngines) {
    if (!isTriggered(engine)) engine.ProcessArpeggiator();
  }
  SumMacros();  // macros can be the signal
  FindStepTriggers(withOscillators);
  if (std::none_of(mEngines.begin(), mEngines.end(), isTriggered)) return;
  for (ZarvineDSP& engine : mEngines) engine.ProcessArpeggiator();
  SumMacros();  // ... and these arpeggiators can move them in turn
}

void ModulatedGlobals::SumMacros() {
  if (macroSourceCount == 0 && !mMovedMacros) return;
  for (ZarvineDSP& engine : mEngines) {
    for (int m = 0; m < kMacros; ++m) {
      engine.SetMacroModulation(m, nullptr, 0);
      std::fill(std::begin(engine.modulation.macroLinks[m]),
                std::end(engine.modulation.macroLinks[m]), MacroLink());
    }
  }
  uint8_t& moved = mMovedMacros;
  moved = 0;
  const size_t frames = size_t(mFrames);
  for (int s = 0; s < macroSourceCount; ++s) {
    const auto [macro, source] = macroSources[size_t(s)];
    const OwnedLink& link = mLinks.owned.macros[source][macro];
    const double depth = link.depth;
    const int owner = link.Owner();
    if (owner < 0) continue;
    std::vector<double>& lane = mMacroLanes[size_t(macro)];
    if (!(moved >> macro & 1)) std::fill_n(lane.begin(), frames, 0.0);
    moved |= uint8_t(1 << macro);

    const ZarvineDSP& engine = mEngines[size_t(owner)];
    const auto add = [&](auto&& valueAt) {
      for (size_t i = 0; i < frames; ++i) lane[i] += depth * valueAt(i);
    };
    if (source < kOwnLfo + kLfos) {
      add([values = engine.lanes.lfo[source - kOwnLfo]](size_t i) { return values[i]; });
      for (ZarvineDSP& listener : mEngines) {
        listener.modulation.macroLinks[macro][source - kOwnLfo] = {owner, depth, 0};
      }
    } else if (source == kOwnArpStep && engine.arp.on) {
      add([values = engine.arpeggiator.StepOutput()](size_t i) { return values[i]; });
    } else {
      add([&](size_t i) { return engine.arpeggiator.OutputAt(source - kOwnArpLength, int(i)); });
    }
  }

  if (!moved) return;
  for (ZarvineDSP& engine : mEngines) {
    for (int m = 0; m < kMacros; ++m) {
      if (!(moved >> m & 1)) continue;
      const double* lane = mMacroLanes[size_t(m)].data();
      engine.SetMacroModulation(m, lane, lane[0]);
      for (int l = 0; l < kLfos; ++l) {
        MacroLink& link = engine.modulation.macroLinks[m][l];
        if (link.source < 0) continue;
        link.contribution = link.depth * mEngines[size_t(link.source)].lanes.lfo[l][0];
      }
    }
  }
}

void ModulatedGlobals::ShowMacros() {
  for (int m = 0; m < kMacros; ++m) {
    const double knob = mSmoothed[size_t(kParamMacro + m - kParamMasterCutoff)];
    double motion = mEngines[0].modulation.macro[m] - knob;
    if (mMovedMacros >> m & 1) motion += mMacroLanes[size_t(m)][size_t(mFrames) - 1];
    macroMotion[size_t(m)] = motion;
  }
}

}  // namespace zarvine
