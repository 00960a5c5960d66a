#include "engine/OscillatorOrder.h"

namespace zarvine {
namespace {

// Who waits for whom, as bit masks over the oscillators.
struct Dependencies {
  int takesPart = 0;
  int dependents[kOscillators] = {};  // [source]: oscillators that render after it
  int unmet[kOscillators] = {};

  bool Has(int oscillator) const { return takesPart >> oscillator & 1; }

  void Add(int source, int dependent) {
    if (source == dependent || !Has(source) || !Has(dependent)) return;
    if (dependents[source] >> dependent & 1) return;
    dependents[source] |= 1 << dependent;
    ++unmet[dependent];
  }

  bool Reaches(int from, int target) const {
    int seen = 1 << from;
    for (int grown = 0; grown != seen;) {
      grown = seen;
      for (int i = 0; i < kOscillators; ++i) {
        if (grown >> i & 1) seen |= dependents[i];
      }
    }
    return seen >> target & 1;
  }

  // A macro's way round is the weakest tie: it never closes a cycle.
  void AddGuardedDependency(int source, int dependent) {
    if (!Reaches(dependent, source)) Add(source, dependent);
  }
};

Dependencies Collect(const OscOrderInput (&inputs)[kOscillators]) {
  Dependencies result;
  for (int i = 0; i < kOscillators; ++i) result.takesPart |= int(inputs[i].on) << i;
  for (int i = 0; i < kOscillators; ++i) {
    const OscOrderInput& input = inputs[i];
    const bool modulates = input.dfm || input.afm || input.am || input.blend;
    for (int k = 0; k < kOscillators; ++k) {
      if (input.linkSources >> k & 1) result.Add(k, i);
      if (modulates && (input.sendTo >> k & 1)) result.Add(i, k);
    }
  }
  for (int i = 0; i < kOscillators; ++i) {
    for (int k = 0; k < kOscillators; ++k) {
      if (inputs[i].macroSources >> k & 1) result.AddGuardedDependency(k, i);
    }
  }
  return result;
}

// The oscillators that can render now; when a cycle blocks them all, the least blocked one.
int NextStage(const Dependencies& work, int waiting) {
  int ready = 0, least = -1;
  for (int i = 0; i < kOscillators; ++i) {
    if (!(waiting >> i & 1)) continue;
    if (work.unmet[i] == 0) ready |= 1 << i;
    if (least < 0 || work.unmet[i] < work.unmet[least]) least = i;
  }
  return ready ? ready : 1 << least;
}

}  // namespace

OscOrder ComputeOscillatorOrder(const OscOrderInput (&inputs)[kOscillators]) {
  Dependencies work = Collect(inputs);
  OscOrder order;
  for (int waiting = work.takesPart; waiting;) {
    const int ready = NextStage(work, waiting);
    waiting &= ~ready;
    OscOrder::Stage& stage = order.stages[order.stageCount++];
    for (int i = 0; i < kOscillators; ++i) {
      if (!(ready >> i & 1)) continue;
      stage.oscillators[stage.count++] = i;
      order.hasCircles |= work.unmet[i] > 0;
      for (int k = 0; k < kOscillators; ++k) {
        if ((work.dependents[i] >> k & 1) && work.unmet[k] > 0) --work.unmet[k];
      }
    }
  }
  int waiting = work.takesPart;
  order.ForEach([&](int i) {
    order.earlier[i] = work.takesPart & ~waiting;
    waiting &= ~(1 << i);
    order.lateLfos |= inputs[i].macroSources & waiting;
  });
  order.hasCircles |= order.lateLfos != 0;
  return order;
}

}  // namespace zarvine
