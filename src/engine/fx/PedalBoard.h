#pragma once

#include <array>
#include <atomic>
#include <functional>
#include <mutex>
#include <span>
#include <vector>

#include "engine/fx/FxParamChange.h"
#include "engine/fx/FxRouting.h"
#include "engine/fx/FxTail.h"
#include "framework/core/Relaxed.h"

namespace zarvine {

// A new arrangement with the pedals that it needs; after the exchange, what it replaced.
struct FxChainChange {
  FxChainStages stages;
  FxStagePlan plan;
  FxPedals pedals;
  double sampleRate = 0;  // that the pedals were made for
  bool fresh = false;     // every pedal is replaced, every Sum switched on
};

// The arrangement of a fresh instrument.
extern const FxChainStages kInitialFxStages;

// The pedals of the whole instrument, and every oscillator's way through them.
//
// Pedals take long to build, so an arrangement is never edited in place:
//   FxChainChange change = board.PrepareFxChain(stages);
//   { engine lock;  board.ExchangeFxChain(change); }
//   // `change` frees what was replaced
//
// The audio block, in this order:
//   before anything renders           FitBuffers, BeginBlock
//   for each modulator that has       ApplyFxParamChanges, ProcessOscillatorFx by sub-blocks
//   when all oscillators have         SnapshotFxRouting
//   ... for each sub-block of it      ApplyFxParamChanges, ProcessFxRouting
//
// "Any thread" needs no lock. All else wants the engine lock.
class PedalBoard {
 public:
  // `readParam` gives a parameter's plain value; any thread calls it.
  using ReadParam = std::function<double(int param)>;
  explicit PedalBoard(ReadParam readParam);

  // ---- Arrangement ----
  FxChainStages Stages() const;                              // any thread
  FxChainChange PrepareFxChain(FxChainStages stages) const;  // any thread
  // With new pedals throughout, for parameter values that are still to come. Any thread.
  FxChainChange PrepareFxChain(FxChainStages stages, const ReadParam& readParam) const;
  FxChainChange PrepareInitialFxChain() const;  // any thread
  void ExchangeFxChain(FxChainChange& change);  // exchanges pointers, builds nothing
  bool IsNodeUsed(FxNodeId node) const { return mUsed[node]; }  // any thread
  int UsedNodesRevision() const { return mUsedRevision; }  // changes when other nodes are in use

  // ---- Routing, any thread: how much of each oscillator (0..1) enters a node ----
  void SetSend(FxNodeId node, int oscillator, double send);
  double Send(FxNodeId node, int oscillator) const;
  void SetSum(FxNodeId node, bool on);
  bool Sum(FxNodeId node) const { return mSums[node]; }
  void SetBypassed(bool on) { mBypassed = on; }
  bool IsBypassed() const { return mBypassed; }
  bool HasActiveFxRouting() const;  // some oscillator enters some pedal of the arrangement

  // ---- Resets and settings ----
  void InitPedals(double sampleRate);  // all fall silent, with their parameters' present values
  void SetOversampling(int factor);    // of the filter pedals
  void PrepareAudioEngine();           // before audio starts: takes the memory that it will write

  // ---- The audio block ----
  void FitBuffers(int frames);  // may allocate
  void BeginBlock(const FxTransport& transport);
  bool IsOscillatorRoutedToFx(int oscillator) const;
  // Oscillators, a bit each.
  uint32_t Entering(FxNodeId node) const { return mState.entered[node]; }
  void ApplyFxParamChanges(const FxParamChangeList& list, int frame);
  void ProcessOscillatorFx(int oscillator, const double* inLeft, const double* inRight,
                           double* outLeft, double* outRight, int frames);
  // `isHeard`: something sounded up to this block.
  void SnapshotFxRouting(const FxOscillators& oscillators, int outputChannels,
                         bool isHeard = false);
  void ProcessFxRouting(double** outputs, int length, int offset);
  // The frames of this block at which the sound breaks off, in order: a pedal was lit, bypassed or
  // moved, has got another type or has left a mix of 0.
  std::span<const int> Cuts() const { return mCuts; }
  void Cut(int frame = 0);  // something that is heard through them breaks off
  void EndBlock() { mCuts.clear(); }

  // ---- Tails ----
  const FxTailEstimate& EstimateFxTail(int oscillator, double tempo);
  void MarkTailsChanged() { mTailsDirty = true; }  // any thread, after a parameter change
  int TailFrames(int oscillator) const { return mTailFrames[oscillator]; }  // modulators
  void ClearTail(int oscillator) { mTailFrames[oscillator] = 0; }

 private:
  bool FollowRouting();
  uint64_t WayWithMovedSends();
  uint64_t AudibleWay() const;
  std::unique_ptr<FxNodePedals> BuildPedals(FxNodeId node, const ReadParam& readParam) const;
  void Start(FxNodeId node, FxPedalSlot& slot, const ReadParam& readParam) const;
  void ClearRestingPedal();

  ReadParam mReadParam;
  iplug::Relaxed<double> mSampleRate = 44100;
  iplug::Relaxed<int> mOversampling = 2;

  mutable std::mutex mStagesLock;  // never taken by the audio thread
  FxChainStages mStages;
  FxPedals mPedals;
  std::array<iplug::Relaxed<bool>, kFxNodes> mHasPedals;
  std::array<iplug::Relaxed<bool>, kFxNodes> mUsed;
  iplug::Relaxed<int> mUsedRevision = 0;

  std::array<std::array<iplug::Relaxed<float>, kOscillators>, kFxNodes> mSends;
  std::array<iplug::Relaxed<bool>, kFxNodes> mSums;
  iplug::Relaxed<bool> mBypassed = false;
  std::atomic<bool> mRoutingDirty{true};  // set after the change that it announces

  FxRoutingState mState;
  bool mIsPlanNew = true;      // and has not been followed yet
  bool mIsRoutingNew = false;  // it has changed with this block
  uint64_t mWay = 0;           // see AudibleWay
  std::vector<int> mCuts;
  FxNodeId mNextToRest = 0;
  std::atomic<bool> mTailsDirty{true};
  double mTailTempo = 0;
  std::array<FxTailEstimate, kOscillators> mTails;
  std::array<int, kOscillators> mTailFrames{};
};

}  // namespace zarvine
