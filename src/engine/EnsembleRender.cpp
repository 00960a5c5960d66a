// Renders the oscillators, and takes the sound of those that feed others through their pedals
// first.
#include <algorithm>

#include "dsp/FrameMath.h"
#include "engine/Ensemble.h"
#include "engine/OscillatorOrder.h"

namespace zarvine {

void Ensemble::Render(const std::array<int, kMacros>& macroOwners) {
  const OscOrder order = Order(macroOwners);
  for (int s = 0; s < order.stageCount; ++s) {
    const OscOrder::Stage& stage = order.stages[s];
    for (int i = 0; i < stage.count; ++i) {
      const int o = stage.oscillators[i];
      if (oscillators[size_t(o)].routedSource) {
        RenderSource(o);
      } else {
        RenderOne(o);
      }
    }
  }
}

ZARVINE_HOT void Ensemble::RenderOne(int o) {
  PlayedOscillator& played = oscillators[size_t(o)];
  ZarvineDSP& engine = mEngines[size_t(o)];
  double* outputs[] = {played.output.left.data(), played.output.right.data()};
  engine.ProcessBlock(outputs);
  for (double* output : outputs) RemoveNonFinite(output, mBlock.frames);
  played.silentMono = 0;
  for (size_t i = 0; i < size_t(mBlock.frames); ++i) {
    played.mono[i] = (played.output.left[i] + played.output.right[i]) * 0.5;
  }
}

void Ensemble::RenderSource(int o) {
  PlayedOscillator& played = oscillators[size_t(o)];
  const OscRoutingRecord& routing = played.routing;
  ZarvineDSP& engine = mEngines[size_t(o)];
  if (!played.active) {
    RestOne(o);
    return;
  }
  const bool uses[kSendBanks] = {routing.dfm, routing.afm, routing.am, BlendsIntoOthers(o)};
  const bool throughPedals = mPedals.IsOscillatorRoutedToFx(o);
  engine.keyLevels = throughPedals ? &mLanes.sources[o].keyLevel : nullptr;
  for (int bank = 0; bank < kSendBanks; ++bank) {
    if (!uses[bank]) continue;
    if (throughPedals) {
      StereoBuffer& tap = mTaps[size_t(bank)];
      tap.Clear(mBlock.frames);
      engine.taps[bank] = {tap.left.data(), tap.right.data()};
      continue;
    }
    for (int target = 0; target < kOscillators; ++target) {
      if (SendsTo(o, target)) engine.sends[bank][target] = &SendLanes(bank, o, target);
    }
  }
  RenderOne(o);
  if (throughPedals) SendThroughPedals(o, uses);
  // It may have been active only to take a message, such as a wheel's.
  const bool plays = engine.arp.on && !engine.arpeggiator.IsIdle();
  for (int target = 0; uses[kSendBlend] && target < kOscillators; ++target) {
    BlendInput& input = mEngines[size_t(target)].blendInputs[o];
    input.sounds = input.lanes && (plays || input.lanes->UsedLanes().Count() > 0);
  }

  const StereoBuffer& heard = throughPedals ? mFromPedals : played.output;
  mShow(o, heard.left.data(), heard.right.data());
  Meter(o);
}

LaneBus& Ensemble::SendLanes(int bank, int source, int target) {
  ExchangeLanes::Target& lanes = mLanes.targets[target];
  switch (bank) {
    case kSendDfm:
      return lanes.dfm;
    case kSendAfm:
      return lanes.afm;
    case kSendAm:
      return lanes.am;
    default:
      return lanes.blend[source];
  }
}

// One signal goes through the pedals; what comes out reaches the targets note by note, as loud as
// each note is.
void Ensemble::SendThroughPedals(int o, const bool (&uses)[kSendBanks]) {
  PlayedOscillator& played = oscillators[size_t(o)];
  // What taps carry is twice as strong for these two, see VoiceSends::Write.
  constexpr double kGains[kSendBanks] = {1, 2, 2, 1};
  for (int bank : {kSendBlend, kSendAfm, kSendAm, kSendDfm}) {
    if (!uses[bank]) continue;
    const StereoBuffer& tap = mTaps[size_t(bank)];
    for (size_t i = 0; i < size_t(mBlock.frames); ++i) {
      mToPedals.left[i] = tap.left[i] / kGains[bank];
      mToPedals.right[i] = tap.right[i] / kGains[bank];
    }
    break;
  }
  RemoveNonFinite(mToPedals.left.data(), mBlock.frames);
  RemoveNonFinite(mToPedals.right.data(), mBlock.frames);
  const auto play = [&](int at, int length) {
    mMovePedals(o, at);
    mPedals.ProcessOscillatorFx(o, mToPedals.left.data() + at, mToPedals.right.data() + at,
                                mFromPedals.left.data() + at, mFromPedals.right.data() + at,
                                length);
  };
  ForEachFxSubBlock(mBlock.frames, play, mBlock.clock);

  const LaneBus& levels = mLanes.sources[o].keyLevel;
  if (levels.UsedLanes().Count() > 0) {
    for (int key = 0; key < kKeys; ++key) {
      played.keyLevels[size_t(key)] =
          levels.IsUsed(key) ? float(levels.Read(key)[mBlock.frames - 1]) : 0;
    }
  }
  for (int target = 0; target < kOscillators; ++target) {
    if (!SendsTo(o, target) || !oscillators[size_t(target)].routing.on) continue;
    const bool shared = mEngines[size_t(o)].IsArpIndependentOf(mEngines[size_t(target)]);
    for (int bank = 0; bank < kSendBanks; ++bank) {
      if (uses[bank]) Distribute(o, SendLanes(bank, o, target), kGains[bank], shared);
    }
  }
}

void Ensemble::Distribute(int o, LaneBus& bus, double gain, bool shared) {
  const PlayedOscillator& played = oscillators[size_t(o)];
  const LaneBus& levels = mLanes.sources[o].keyLevel;
  const bool sounds = levels.UsedLanes().Count() > 0;
  const double* const from[2] = {mFromPedals.left.data(), mFromPedals.right.data()};
  const int frames = mBlock.frames;
  // Without a sounding note it is the pedals' tail, which goes where the last notes went.
  const auto add = [&](int lane, auto&& levelAt) {
    for (int c = 0; c < 2; ++c) {
      double* to = bus.Write(lane, c);
      for (int i = 0; i < frames; ++i) to[i] += gain * from[c][i] * levelAt(i);
    }
  };
  if (shared) {
    std::vector<double>& loudest = mLoudestKey;
    const float last = *std::max_element(played.keyLevels.begin(), played.keyLevels.end());
    std::fill_n(loudest.begin(), frames, sounds ? 0.0 : double(last));
    for (int l = 0; l < levels.UsedLanes().Count(); ++l) {
      const double* level = levels.Read(levels.UsedLanes().Lane(l));
      for (int i = 0; i < frames; ++i) loudest[size_t(i)] = std::max(loudest[size_t(i)], level[i]);
    }
    add(kSharedLane, [&](int i) { return loudest[size_t(i)]; });
  } else if (sounds) {
    for (int l = 0; l < levels.UsedLanes().Count(); ++l) {
      const int key = levels.UsedLanes().Lane(l);
      const double* level = levels.Read(key);
      add(key, [&](int i) { return level[i]; });
    }
  } else {
    for (int key = 0; key < kKeys; ++key) {
      const double level = played.keyLevels[size_t(key)];
      if (level > 1e-6) add(key, [&](int) { return level; });
    }
  }
}

}  // namespace zarvine
