// Oscillators that follow another one's arpeggiator: they play its track, step by step with it.
#include <algorithm>

#include "engine/ZarvineDSP.h"
#include "plugin/Zarvine.h"
#include "plugin/arrangement/ArrangementPlayer.h"

namespace zarvine {

int Zarvine::ResolveArpLinkRoot(int oscillator) const {
  int at = oscillator;
  const auto next = [&] {
    const int leader = arpLink[size_t(at)];
    return IsOscillator(leader) ? leader : at;
  };
  for (int step = 0; step < kOscillators; ++step) {
    if (next() == at) return at;
    at = next();
  }
  // They go round in a circle, whose lowest oscillator leads.
  int lowest = at;
  for (int step = 0; step < kOscillators; ++step) {
    at = next();
    lowest = std::min(lowest, at);
  }
  return lowest;
}

void Zarvine::SyncArpLinks() {
  int roots[kOscillators], members[kOscillators] = {};
  for (int o = 0; o < kOscillators; ++o) ++members[roots[o] = ResolveArpLinkRoot(o)];
  for (int o = 0; o < kOscillators; ++o) {
    const int root = roots[o];
    engines[size_t(o)].arp.linkGroup = members[root] > 1 ? root : -1;
    const bool changed = root != player.Schedule().laneTrack[size_t(o)];
    if (changed) {
      engines[size_t(o)].arpeggiator.ReleaseNotes(0);
      player.SetLaneTrack(o, root);
    }
    if (root == o) {
      if (!changed) continue;
      engines[size_t(o)].TakeOwnArpSteps();
      SetOscillatorArpOn(o, ParamValue(ParamIndex::Block(o, kSlotArpOn)) >= 0.5);
      continue;
    }
    ZarvineDSP& leader = engines[size_t(root)];
    SetOscillatorArpOn(o, leader.arp.on);
    engines[size_t(o)].FollowArpeggiator(leader, changed || !leader.arpeggiator.IsIdle());
  }
}

// After a change of "Arp On". The switches of those that are linked to it go with it.
void Zarvine::SwitchArpeggiator(int oscillator) {
  const double value = ParamValue(ParamIndex::Block(oscillator, kSlotArpOn));
  for (int o = 0; o < kOscillators; ++o) {
    const bool follows = o != oscillator;
    if (follows && arpLink[size_t(o)] != oscillator) continue;
    iplug::IParam& param = *GetParam(ParamIndex::Block(o, kSlotArpOn));
    if (follows && automationMoves) {
      FollowAutomation(ParamIndex::Block(o, kSlotArpOn), ParamIndex::Block(oscillator, kSlotArpOn));
    } else if (follows) {
      param.Set(value);
    }
    ZarvineDSP& engine = engines[size_t(o)];
    if (bulkUpdateActive) {
      if (engine.arp.on != param.Bool()) lostNotes |= 1 << o;
      engine.SetParam(kSlotArpOn, value);
    } else {
      const int root = ResolveArpLinkRoot(o);  // it alone decides
      SetOscillatorArpOn(o, ParamValue(ParamIndex::Block(root, kSlotArpOn)) >= 0.5);
    }
    if (follows && !automationMoves) {
      SendParameterValueFromDelegate(ParamIndex::Block(o, kSlotArpOn), param.Normalized(), true);
      requests.Ask(kTellHost);
    }
  }
}

// Notes that sound begin again, so that the arpeggiator takes them over or gives them back.
void Zarvine::SetOscillatorArpOn(int oscillator, bool on) {
  ZarvineDSP& engine = engines[size_t(oscillator)];
  if (engine.arp.on == on) return;
  engine.arpeggiator.ReleaseNotes(0);
  player.ReleaseLane(oscillator);
  engine.arpeggiator.Reset();
  engine.SetParam(kSlotArpOn, on);
  RetriggerHeldNotes(oscillator);
}

}  // namespace zarvine
