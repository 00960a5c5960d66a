#include "engine/fx/PedalBoard.h"

#include <algorithm>
#include <bitset>
#include <cmath>
#include <utility>

#include "dsp/FrameMath.h"
#include "engine/fx/PedalBreaks.h"

namespace zarvine {

namespace {

bool Enters(FxNodeId node, float send) { return IsVolumeNode(node) || send > 0.001f; }

}  // namespace

const FxChainStages kInitialFxStages = {
    {kPedalEq}, {kPedalDistortion}, {kPedalFilter}, {kPedalDelay}, {kPedalReverb}};

PedalBoard::PedalBoard(ReadParam readParam) : mReadParam(std::move(readParam)) {
  for (FxNodeId node = 0; node < kFxNodes; ++node) {
    for (int o = 0; o < kOscillators; ++o) mSends[node][o] = IsVolumeNode(node);
  }
  FxChainChange initial = PrepareInitialFxChain();
  ExchangeFxChain(initial);
}

// ---- Arrangement ----

FxChainStages PedalBoard::Stages() const {
  std::lock_guard lock(mStagesLock);
  return mStages;
}

FxChainChange PedalBoard::PrepareFxChain(FxChainStages stages) const {
  FxChainChange change;
  change.stages = std::move(stages);
  change.plan.Assign(change.stages);
  change.sampleRate = mSampleRate;
  for (FxNodeId node : change.plan.Nodes()) {
    if (mHasPedals[node]) continue;
    change.pedals[node] = BuildPedals(node, mReadParam);
    change.pedals[node]->shared.pedal->Prepare();
  }
  return change;
}

FxChainChange PedalBoard::PrepareFxChain(FxChainStages stages, const ReadParam& readParam) const {
  FxChainChange change;
  change.stages = std::move(stages);
  change.plan.Assign(change.stages);
  change.sampleRate = mSampleRate;
  change.fresh = true;
  for (FxNodeId node : change.plan.Nodes()) {
    change.pedals[node] = BuildPedals(node, readParam);
  }
  return change;
}

FxChainChange PedalBoard::PrepareInitialFxChain() const {
  return PrepareFxChain(kInitialFxStages, mReadParam);
}

std::unique_ptr<FxNodePedals> PedalBoard::BuildPedals(FxNodeId node,
                                                      const ReadParam& readParam) const {
  auto pedals = std::make_unique<FxNodePedals>();
  pedals->ForEach([&](FxPedalSlot& slot) {
    slot.pedal = CreateFxPedal(node);
    slot.pedal->SetOversampling(mOversampling);
    Start(node, slot, readParam);
  });
  return pedals;
}

// Sizes depend on parameters, and smoothed values start where those are.
void PedalBoard::Start(FxNodeId node, FxPedalSlot& slot, const ReadParam& readParam) const {
  slot.pedal->Init(mSampleRate);
  slot.known = 0;
  slot.lastBlock = -1;
  const int type = GetFxNodePedalType(node);
  if (type == kPedalVolume) return;
  const int first = kPedalTypeParams[type], end = kPedalTypeParams[type + 1];
  for (int p = first; p < end; ++p) {
    slot.Give(p - first, readParam(ParamIndex::FxParamForRow(node, p)));
  }
  slot.pedal->Init(mSampleRate);
}

void PedalBoard::ExchangeFxChain(FxChainChange& change) {
  if (change.fresh) {
    std::swap(mPedals, change.pedals);
    for (auto& sum : mSums) sum = true;
    Cut();  // what the old ones still held
  }
  std::bitset<kFxNodes> used;
  for (FxNodeId node : change.plan.Nodes()) {
    used[node] = true;
    auto& pedals = mPedals[node];
    const bool isNew = change.fresh || !pedals;
    if (!pedals) std::swap(pedals, change.pedals[node]);
    // Rare: the board was reset while the change was being prepared.
    if (!pedals) {
      pedals = BuildPedals(node, mReadParam);
    } else if (isNew && change.sampleRate != mSampleRate) {
      pedals->ForEach([&](FxPedalSlot& slot) { Start(node, slot, mReadParam); });
    }
  }
  bool otherNodes = false;
  for (size_t node = 0; node < kFxNodes; ++node) {
    mHasPedals[node] = mPedals[node] != nullptr;
    otherNodes |= mUsed[node] != used[node];
    mUsed[node] = used[node];
  }
  if (otherNodes) mUsedRevision = mUsedRevision + 1;
  mState.plan = change.plan;
  mIsPlanNew = true;
  {
    std::lock_guard lock(mStagesLock);
    std::swap(mStages, change.stages);
  }
  mRoutingDirty.store(true, std::memory_order_release);
}

// ---- Routing ----

void PedalBoard::SetSend(FxNodeId node, int oscillator, double send) {
  mSends[node][oscillator] = float(send);
  mRoutingDirty.store(true, std::memory_order_release);
}

double PedalBoard::Send(FxNodeId node, int oscillator) const { return mSends[node][oscillator]; }

void PedalBoard::SetSum(FxNodeId node, bool on) {
  mSums[node] = on;
  mRoutingDirty.store(true, std::memory_order_release);
}

bool PedalBoard::HasActiveFxRouting() const {
  for (FxNodeId node = 0; node < kFxNodes; ++node) {
    if (!IsNodeUsed(node)) continue;
    for (float send : mSends[node]) {
      if (Enters(node, send)) return true;
    }
  }
  return false;
}

// True when something has changed. Whoever changes it meanwhile sets the flag again.
bool PedalBoard::FollowRouting() {
  if (!mRoutingDirty.exchange(false, std::memory_order_acquire)) return false;
  if (!std::exchange(mIsPlanNew, false)) mWay = WayWithMovedSends();
  for (FxNodeId node = 0; node < kFxNodes; ++node) {
    const size_t n = size_t(node);
    mState.sum[n] = mSums[n];
    mState.entered[n] = 0;
    for (size_t o = 0; o < kOscillators; ++o) {
      mState.sends[n][o] = mSends[n][o];
      if (Enters(node, mState.sends[n][o])) mState.entered[n] |= uint8_t(1 << o);
    }
  }
  mTailsDirty = true;
  const uint64_t way = AudibleWay();
  if (way != mWay) Cut();
  mWay = way;
  return true;
}

// The way as it was, but for faders that move between open positions: these glide.
uint64_t PedalBoard::WayWithMovedSends() {
  for (FxNodeId node = 0; node < kFxNodes; ++node) {
    const size_t n = size_t(node);
    for (size_t o = 0; o < kOscillators; ++o) {
      const float send = mSends[n][o];
      if ((mState.entered[n] >> o & 1) && Enters(node, send)) mState.sends[n][o] = send;
    }
  }
  return AudibleWay();
}

// A number that changes when the oscillators go another way through pedals that are heard. Those
// with a mix of 0 may come and go while they take all of the sound, and no pedal beside them does:
// what such two let through adds up.
uint64_t PedalBoard::AudibleWay() const {
  uint64_t way = 0;
  const auto add = [&way](uint64_t x) { way = (way ^ (x + 1)) * 0x100000001b3; };
  int place = 0;
  for (int stage = 0; stage < mState.plan.stageCount; ++stage) {
    const int end = mState.plan.stageEnd[size_t(stage)];
    unsigned once = 0, again = 0;  // oscillators that enter pedals of the stage
    for (int i = place; i < end; ++i) {
      const unsigned entered = mState.entered[size_t(mState.plan.nodes[size_t(i)])];
      again |= once & entered;
      once |= entered;
    }
    bool isHeard = false;
    for (; place < end; ++place) {
      const size_t node = mState.plan.nodes[size_t(place)];
      const int type = GetFxNodePedalType(FxNodeId(node));
      const unsigned entered = mState.entered[node];
      if (!entered || !mPedals[node]) continue;
      const FxPedalSlot& slot = mState.sum[node]
                                    ? mPedals[node]->shared
                                    : mPedals[node]->own[size_t(__builtin_ctz(entered))];
      bool takesAll = !(entered & again);
      for (size_t o = 0; o < kOscillators; ++o) {
        takesAll &= !(entered >> o & 1) || mState.sends[node][o] == 1;
      }
      if (type != kPedalVolume && takesAll && !IsMixHeard(slot.given[size_t(kPedalMix[type])])) {
        continue;
      }
      isHeard = true;
      add(node);
      add(entered);
      add(mState.sum[node]);
    }
    if (isHeard) add(kFxNodes);  // the end of the stage
  }
  return way;
}

// ---- Resets and settings ----

void PedalBoard::InitPedals(double sampleRate) {
  mSampleRate = sampleRate > 0 ? sampleRate : 44100;
  for (FxNodeId node = 0; node < kFxNodes; ++node) {
    if (!mPedals[node]) continue;
    mPedals[node]->ForEach([&](FxPedalSlot& slot) { Start(node, slot, mReadParam); });
  }
  mTailFrames.fill(0);
}

void PedalBoard::SetOversampling(int factor) {
  mOversampling = factor;
  for (auto& pedals : mPedals) {
    if (!pedals) continue;
    pedals->ForEach([&](FxPedalSlot& slot) { slot.pedal->SetOversampling(factor); });
  }
}

void PedalBoard::PrepareAudioEngine() {
  FollowRouting();
  for (FxNodeId node : mState.plan.Nodes()) {
    const uint32_t entered = mState.entered[node];
    FxNodePedals& pedals = *mPedals[node];
    if (mState.sum[node]) {
      if (entered) pedals.shared.pedal->Prepare();
      continue;
    }
    for (int o = 0; o < kOscillators; ++o) {
      if (entered >> o & 1) pedals.own[o].pedal->Prepare();
    }
  }
}

// ---- The audio block ----

// The sound breaks off at the start of a block, or where pedals move.
void PedalBoard::FitBuffers(int frames) { mCuts.reserve(size_t(frames / kFxStepFrames + 2)); }

void PedalBoard::Cut(int frame) {
  const auto later = std::lower_bound(mCuts.begin(), mCuts.end(), frame);
  if (later == mCuts.end() || *later != frame) mCuts.insert(later, frame);
}

void PedalBoard::BeginBlock(const FxTransport& transport) {
  mState.transport = transport;
  if (mState.bypassed != mBypassed) Cut();
  mState.bypassed = mBypassed;
  mState.breaksOff = false;
  ++mState.block;
  ClearRestingPedal();
  mIsRoutingNew = FollowRouting();
}

// One a block, and while nothing plays through it, because long lines take their time. A note that
// comes first has its pedals cleared then.
void PedalBoard::ClearRestingPedal() {
  bool found = false;
  if (FxNodePedals* pedals = mPedals[mNextToRest].get())
    pedals->ForEach([&](FxPedalSlot& slot) {
      if (found) return;
      found = true;
      if (slot.HoldsOldSound(mState.block))
        slot.Clear();
      else if (slot.pedal->HoldsOldSound())
        slot.pedal->ForgetOldSound();
      else
        found = false;
    });
  if (!found) mNextToRest = (mNextToRest + 1) % kFxNodes;
}

bool PedalBoard::IsOscillatorRoutedToFx(int oscillator) const {
  if (mState.bypassed) return false;
  const auto nodes = mState.plan.Nodes();
  return std::any_of(nodes.begin(), nodes.end(),
                     [&](FxNodeId node) { return mState.entered[node] >> oscillator & 1; });
}

void PedalBoard::ApplyFxParamChanges(const FxParamChangeList& list, int frame) {
  bool comesOrGoes = false;  // a pedal
  bool isNew = false;        // one through which nothing has played yet
  for (const FxParamChange& change : list) {
    if (!IsFxNode(change.node) || !mPedals[change.node]) continue;
    FxNodePedals& pedals = *mPedals[change.node];
    const auto give = [&](FxPedalSlot& slot) {
      const int type = GetFxNodePedalType(change.node), param = change.pedalParam;
      const double before = slot.given[size_t(param)];
      const bool isHeard = slot.IsHeard(mState.block);  // whenever it has been cleared
      if (isHeard && BreaksOff(type, param, before, change.value)) Cut(frame);
      if (param == kPedalMix[type]) slot.pedal->LetMixSwing(change.swings);
      if (param == kPedalMix[type] && IsMixHeard(before) != IsMixHeard(change.value)) {
        comesOrGoes = true;
        isNew |= !isHeard;
      }
      slot.Give(param, change.value);
    };
    if (change.shared) give(pedals.shared);
    for (uint32_t mask = change.oscillatorMask & 0xff; mask; mask &= mask - 1) {
      give(pedals.own[__builtin_ctz(mask)]);
    }
  }
  if (!comesOrGoes) return;
  const uint64_t way = AudibleWay();
  // One that was lit under a sound gets its settings now. Otherwise they arrive with the first
  // sound that enters it, and what others play goes on beside it.
  if (isNew && mIsRoutingNew && way != mWay) Cut(frame);
  mWay = way;
}

void PedalBoard::ProcessOscillatorFx(int oscillator, const double* inLeft, const double* inRight,
                                     double* outLeft, double* outRight, int frames) {
  const bool sounds = PeakOf(inRight, frames, PeakOf(inLeft, frames, 0)) > 1e-8;
  int& left = mTailFrames[oscillator];
  if (!sounds && left == 0) {  // the next note finds them at rest, in buffers of any size
    for (FxNodeId node : mState.plan.Nodes()) {
      if (mPedals[node]) mPedals[node]->own[size_t(oscillator)].Rest();
    }
    std::fill_n(outLeft, frames, 0.0);
    std::fill_n(outRight, frames, 0.0);
    return;
  }
  RunOwnPedals(mState, mPedals, oscillator, inLeft, inRight, outLeft, outRight, frames);

  if (sounds) {
    const FxTailEstimate& tail = EstimateFxTail(oscillator, mState.transport.tempo);
    const double seconds = std::clamp(std::max(tail.delay, tail.reverb), 0.005, kLongestTail);
    left = std::max(left, int(std::ceil(seconds * mSampleRate)));
  } else {
    left = std::max(left - frames, 0);
  }
}

void PedalBoard::SnapshotFxRouting(const FxOscillators& oscillators, int outputChannels,
                                   bool isHeard) {
  mState.oscillators = oscillators;
  mState.outputChannels = outputChannels;
  mState.breaksOff = isHeard;  // once it is known whether anything does
}

void PedalBoard::ProcessFxRouting(double** outputs, int length, int offset) {
  for (FxOscillator& oscillator : mState.oscillators) {
    if (oscillator.tail) oscillator.level = oscillator.tail->GainAt(offset);
  }
  mState.cut = std::binary_search(mCuts.begin(), mCuts.end(), offset);
  mState.breaksOff &= mState.cut;
  if (!mState.bypassed) RunPedals(mState, mPedals, outputs, length, offset);
  mState.breaksOff = mState.cut = false;
}

// ---- Tails ----

const FxTailEstimate& PedalBoard::EstimateFxTail(int oscillator, double tempo) {
  if (mTailsDirty.exchange(false) || std::abs(tempo - mTailTempo) >= 0.01) {
    mTailTempo = tempo;
    for (size_t o = 0; o < kOscillators; ++o) {
      mTails[o] = {};
      for (FxNodeId node : mState.plan.Nodes()) {
        if (mState.entered[node] >> o & 1) mTails[o].Add(node, tempo, mReadParam);
      }
    }
  }
  return mTails[oscillator];
}

}  // namespace zarvine
