// Renders the oscillators, and takes the sound of those that feed others through their pedals
// first.
#include <algorithm>
#include <utility>

#include "dsp/FrameMath.h"
#include "engine/Ensemble.h"

namespace zarvine {

// Renders the oscillators of a block in the sequence that Order finds. Usually each plays its
// whole block alone, in stretches that end where TakeNotes says; when notes must be matched or
// LFOs come late, RenderTogether takes all of them through the same stretches in step. Both ways
// use BeginSound, Play and EndSound. A routed source reaches its targets' lanes straight from its
// engine, or through taps, pedals and Distribute. ExpectBlends has to run before the first Play,
// as it tells targets about sources that render after them.
void Ensemble::Render(const std::array<int, kMacros>& macroOwners) {
  mOrder = Order(macroOwners);
  if (mOrder.hasCircles) ExpectBlends();
  if (MatchNotes() || mOrder.lateLfos) return RenderTogether();
  mOrder.ForEach([&](int o) {
    if (!BeginSound(o)) return;
    for (int first = 0, last; first < mBlock.frames; first = last) {
      last = mEngines[size_t(o)].TakeNotes(first);
      Play(o, first, last);
    }
    EndSound(o);
  });
}

// Finds whose notes have to be matched with those of others. False: nobody's.
bool Ensemble::MatchNotes() {
  bool any = false;
  for (ZarvineDSP& engine : mEngines) {
    const bool isOn = engine.params.IsOn(kSlotOscOn);
    // An engine that is off matches nobody, and falling back to 0 counts as a change, too.
    const unsigned sources = isOn ? engine.FindMatchedSources() : 0;
    const unsigned lfoSources = isOn ? engine.FindLfoSources() : 0;
    // Compared before the new masks are stored. `|=` keeps an earlier change until RenderTogether
    // takes it, even if blocks in between render one by one.
    mMatchesAnew |= sources != engine.matchedSources || lfoSources != engine.lfoSources;
    engine.matchedSources = sources;
    engine.lfoSources = lfoSources;
    any |= sources || lfoSources;
  }
  return any;
}

// From note to note, all oscillators at once: a note that looks for those that modulate it must
// find what sounds at its own frame.
void Ensemble::RenderTogether() {
  // Filled only for oscillators in the order, so it may be read only inside ForEach.
  bool plays[kOscillators];
  mOrder.ForEach([&](int o) { plays[o] = BeginSound(o); });
  for (int first = 0, last; first < mBlock.frames; first = last) {
    last = mBlock.frames;
    mOrder.ForEach([&](int o) {
      ZarvineDSP& engine = mEngines[size_t(o)];
      mMatchesAnew |= engine.queue.IsDue(first);
      // The earliest end counts for all: if two engines answer 200 and 350, everybody plays up to
      // 200 and is asked again from there. An answer must lie beyond `first`, or the loop would
      // never end.
      if (plays[o]) last = std::min(last, engine.TakeNotes(first));
    });
    const bool anew = std::exchange(mMatchesAnew, false);
    // Needs the notes of all engines, so it can't move into the loop above: one early in the order
    // would miss notes that a later one takes at the same frame.
    for (ZarvineDSP& engine : mEngines) engine.FindPartners(anew);
    mOrder.ForEach([&](int o) {
      // These LFOs run before anybody plays the stretch, so that oscillators earlier in the order
      // find their values as well.
      if (plays[o] && (mOrder.lateLfos >> o & 1)) mEngines[size_t(o)].PlayLfosAhead(first, last);
    });
    mOrder.ForEach([&](int o) {
      if (plays[o]) Play(o, first, last);
    });
  }
  mOrder.ForEach([&](int o) {
    if (plays[o]) EndSound(o);
  });
}

// False when it rests in this block.
bool Ensemble::BeginSound(int o) {
  PlayedOscillator& played = oscillators[size_t(o)];
  // Only a routed source can rest here; others render even when inactive, as Mix shows their
  // output while they are on.
  if (played.routedSource) {
    if (!played.active) {
      RestOne(o);
      return false;
    }
    ConnectSends(o);
  }
  double* outputs[] = {played.output.left.data(), played.output.right.data()};
  mEngines[size_t(o)].BeginRender(outputs);
  return true;
}

void Ensemble::ConnectSends(int o) {
  PlayedOscillator& played = oscillators[size_t(o)];
  const OscRoutingRecord& routing = played.routing;
  ZarvineDSP& engine = mEngines[size_t(o)];
  // The order must be that of the kSend constants, which serve as indices.
  played.sends = {routing.dfm, routing.afm, routing.am, BlendsIntoOthers(o)};
  played.throughPedals = mPedals.IsOscillatorRoutedToFx(o);
  // Levels of single keys are needed only where Distribute shares out one pedal signal among
  // notes.
  engine.keyLevels = played.throughPedals ? &mLanes.sources[o].keyLevel : nullptr;
  for (int bank = 0; bank < kSendBanks; ++bank) {
    if (!played.sends[size_t(bank)]) continue;
    if (played.throughPedals) {
      StereoBuffer& tap = mTaps[size_t(bank)];
      // The engine writes each kind into one tap here, not to the targets; SendThroughPedals
      // passes it on.
      engine.taps[bank] = {tap.left.data(), tap.right.data()};
      continue;
    }
    for (int target = 0; target < kOscillators; ++target) {
      if (SendsTo(o, target)) engine.sends[bank][target] = &SendLanes(bank, o, target);
    }
  }
}

ZARVINE_HOT void Ensemble::Play(int o, int first, int last) {
  PlayedOscillator& played = oscillators[size_t(o)];
  // ConnectSends sets `throughPedals` for routed sources only, so it may be left from an earlier
  // block; `routedSource` has to be asked first.
  const bool throughPedals = played.routedSource && played.throughPedals;
  for (size_t bank = 0; throughPedals && bank < kSendBanks; ++bank) {
    if (played.sends[bank]) mTaps[bank].Clear(first, last);  // sources share them
  }
  double* outputs[] = {played.output.left.data(), played.output.right.data()};
  mEngines[size_t(o)].PlayNotes(outputs, first, last);
  // Done before the sum, because `mono` feeds a running mean that one NaN would spoil for good.
  for (double* output : outputs) RemoveNonFinite(output + first, last - first);
  for (size_t i = size_t(first); i < size_t(last); ++i) {
    played.mono[i] = (played.output.left[i] + played.output.right[i]) * 0.5;
  }
  // There is sound in `mono` again, so the next ClearMono must really clear it.
  played.silentMono = 0;
  if (throughPedals) SendThroughPedals(o, first, last);
  if (played.routedSource && played.sends[kSendBlend]) FindBlendEnds(o);
}

// An oscillator may render before another one that blends into it. It goes by what the last step
// has told of that one.
void Ensemble::ExpectBlends() {
  for (int source = 0; source < kOscillators; ++source) {
    const int until = oscillators[size_t(source)].leads ? mBlock.frames : 0;
    for (int target = 0; target < kOscillators; ++target) {
      // Targets that render after the source learn the real end from FindBlendEnds.
      if (!mOrder.IsBefore(target, source)) continue;
      mEngines[size_t(target)].blendInputs[source].soundsUntil = until;
    }
  }
}

// Until when the others hear it: it may have been active only to take a message, such as a wheel's.
void Ensemble::FindBlendEnds(int o) {
  const ZarvineDSP& engine = mEngines[size_t(o)];
  const int heldUntil = engine.arp.on ? engine.arp.heldUntil : 0;
  for (int target = 0; target < kOscillators; ++target) {
    BlendInput& input = mEngines[size_t(target)].blendInputs[o];
    // Without lanes the two aren't connected, and a target that renders earlier keeps what
    // ExpectBlends told it.
    if (!input.lanes || mOrder.IsBefore(target, o)) continue;
    // The later one counts: notes held until 300 and voices that sound until 120 give 300.
    input.soundsUntil = std::max(heldUntil, engine.soundsUntil);
  }
}

void Ensemble::EndSound(int o) {
  PlayedOscillator& played = oscillators[size_t(o)];
  mEngines[size_t(o)].EndRender();
  // Mix leaves routed sources out before it shows and meters, so that happens here.
  if (!played.routedSource) return;
  const StereoBuffer& heard = played.throughPedals ? played.fromPedals : played.output;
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
      // Blend lanes are separate for each source; the other kinds share one bus per target.
      return lanes.blend[source];
  }
}

// One signal goes through the pedals; what comes out reaches the targets note by note, as loud as
// each note is.
void Ensemble::SendThroughPedals(int o, int first, int last) {
  PlayedOscillator& played = oscillators[size_t(o)];
  // What taps carry is twice as strong for these two, see VoiceSends::Write.
  constexpr double kGains[kSendBanks] = {1, 2, 2, 1};
  // The first kind in use supplies the signal, and the `break` keeps later ones from overwriting
  // it.
  for (int bank : {kSendBlend, kSendAfm, kSendAm, kSendDfm}) {
    if (!played.sends[size_t(bank)]) continue;
    const StereoBuffer& tap = mTaps[size_t(bank)];
    for (size_t i = size_t(first); i < size_t(last); ++i) {
      // Takes out the doubling that Distribute puts back: 0.8 in the tap for `afm` enters the
      // pedals as 0.4.
      mToPedals.left[i] = tap.left[i] / kGains[bank];
      mToPedals.right[i] = tap.right[i] / kGains[bank];
    }
    break;
  }
  RemoveNonFinite(mToPedals.left.data() + first, last - first);
  RemoveNonFinite(mToPedals.right.data() + first, last - first);
  const auto play = [&](int offset, int length) {
    const int at = first + offset;
    mMovePedals(o, at);
    mPedals.ProcessOscillatorFx(o, mToPedals.left.data() + at, mToPedals.right.data() + at,
                                played.fromPedals.left.data() + at,
                                played.fromPedals.right.data() + at, length);
  };
  // The clock is that of the stretch, not the block: 1000 with `first` at 200 gives 1200.
  ForEachFxSubBlock(last - first, play, mBlock.clock + uint64_t(first));

  for (int target = 0; target < kOscillators; ++target) {
    if (!SendsTo(o, target) || !oscillators[size_t(target)].routing.on) continue;
    // If their arpeggiators are independent, the target gets one shared lane instead of one for
    // each key.
    const bool shared = mEngines[size_t(o)].IsArpIndependentOf(mEngines[size_t(target)]);
    for (int bank = 0; bank < kSendBanks; ++bank) {
      if (!played.sends[size_t(bank)]) continue;
      Distribute(o, SendLanes(bank, o, target), kGains[bank], shared, first, last);
    }
  }
}

void Ensemble::Distribute(int o, LaneBus& bus, double gain, bool shared, int first, int last) {
  const PlayedOscillator& played = oscillators[size_t(o)];
  const LaneBus& levels = mLanes.sources[o].keyLevel;
  const DirtyLaneTracker& keys = levels.UsedLanes();
  const double* const from[2] = {played.fromPedals.left.data(), played.fromPedals.right.data()};
  const auto add = [&](int lane, const double* level) {
    for (int c = 0; c < 2; ++c) {
      double* to = bus.Write(lane, c);
      // Adds, since other sources may write to the same bus: 0.5 from the pedals with gain 2 and
      // level 0.25 adds 0.25.
      for (int i = first; i < last; ++i) to[i] += gain * from[c][i] * level[i];
    }
  };
  if (!shared) {
    for (int l = 0; l < keys.Count(); ++l) add(keys.Lane(l), levels.Read(keys.Lane(l)));
    return;
  }
  std::vector<double>& loudest = mLoudestKey;
  // All sources reuse this buffer. With no key in use it stays at 0 and adds nothing.
  std::fill(loudest.begin() + first, loudest.begin() + last, 0.0);
  for (int l = 0; l < keys.Count(); ++l) {
    const double* level = levels.Read(keys.Lane(l));
    // The loudest key counts, not the sum: the pedals' sound already holds all keys, so levels of
    // 0.6 and 0.8 give 0.8.
    for (int i = first; i < last; ++i) loudest[size_t(i)] = std::max(loudest[size_t(i)], level[i]);
  }
  add(kSharedLane, loudest.data());
}

}  // namespace zarvine
