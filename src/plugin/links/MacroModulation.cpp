// What the oscillators' LFOs and arpeggiators add to the macros.
#include <algorithm>
#include <cmath>

#include "engine/Ensemble.h"
#include "plugin/links/ModulatedGlobals.h"

namespace zarvine {

namespace {
constexpr int kTriggerFrames = 64;  // the signal is found for this many frames at once
}  // namespace

// Arpeggiators whose steps something triggers need that signal first, and it may come from others.
void ModulatedGlobals::RunArpeggiators(bool silent, bool withOscillators) {
  std::array<ZarvineDSP*, kOscillators> triggered;
  size_t count = 0;
  for (ZarvineDSP& engine : mEngines) engine.FindArpModulation();
  for (ZarvineDSP& engine : mEngines) engine.BeginArpeggiator();
  for (bool follows : {false, true}) {
    for (ZarvineDSP& engine : mEngines) {
      if (engine.arpeggiator.IsFollowing() != follows) continue;
      if (engine.arp.on && engine.arpeggiator.IsTriggered()) {
        triggered[count++] = &engine;
      } else {
        engine.PlayArpeggiator(mFrames);
      }
    }
  }
  SumMacros(0, mFrames);  // they can be the signal
  MoveMacros(silent);
  FollowHeard();
  if (count == 0) return FindStepTriggers(0, 1, withOscillators);  // shown all the same
  // Each step restarts LFOs and moves the arpeggiator's outputs, which can be the signal, too: from
  // the next frame on.
  for (int done = 0; done < mFrames;) {
    int last = std::min(done + kTriggerFrames, mFrames);
    SumMacros(done, last);
    FindStepTriggers(done, last, withOscillators);
    --last;
    for (size_t i = 0; i < count; ++i) {
      last = triggered[i]->arpeggiator.NextTrigger(last, stepsTriggerSteps);
    }
    done = last + 1;
    for (size_t i = 0; i < count; ++i) triggered[i]->PlayArpeggiator(done);
  }
  SumMacros(0, mFrames);
}

void ModulatedGlobals::SumMacros(int first, int last) {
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
  for (int s = 0; s < macroSourceCount; ++s) {
    const auto [macro, source] = macroSources[size_t(s)];
    const OwnedLink& link = mLinks.owned.macros[source][macro];
    const double depth = link.depth;
    const int owner = link.Owner();
    if (owner < 0) continue;
    std::vector<double>& lane = mMacroLanes[size_t(macro)];
    if (!(moved >> macro & 1)) std::fill(lane.begin() + first, lane.begin() + last, 0.0);
    moved |= uint8_t(1 << macro);

    const ZarvineDSP& engine = mEngines[size_t(owner)];
    const auto add = [&](auto&& valueAt) {
      for (size_t i = size_t(first); i < size_t(last); ++i) lane[i] += depth * valueAt(i);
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
