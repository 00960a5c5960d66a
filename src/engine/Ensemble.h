#pragma once

#include <array>
#include <functional>
#include <vector>

#include "dsp/ExchangeLanes.h"
#include "dsp/FrameMath.h"
#include "dsp/StereoBuffer.h"
#include "engine/OscillatorOrder.h"
#include "engine/ZarvineDSP.h"
#include "engine/fx/FxRouting.h"
#include "engine/fx/FxTail.h"
#include "engine/fx/PedalBoard.h"

namespace zarvine {

// How an oscillator is heard and whom it feeds, from its parameters.
struct OscRoutingRecord {
  bool on = false, dfm = false, afm = false, am = false, solo = false;
  int sendMask = 0;  // bit t: it feeds oscillator t; never itself
  double blend = 0;  // 0..23, with its modulation
  int spectralBlend = 0;

  bool UsesFmOrAm() const { return dfm || afm || am; }
};

// An oscillator among the others, from block to block.
struct PlayedOscillator {
  OscRoutingRecord routing;
  bool active = false;        // it sounds, or may start to in this block
  bool begins = false;        // ... after a pause
  bool goesOn = false;        // notes from before this block sound on
  double endLevel = 0;        // of its sound where the last block ended, before its pedals
  bool leads = false;         // it sounds, or did at the last of the steps in which links move
  bool routedSource = false;  // it feeds others and is heard only through them

  double blendMotion = 0;  // what links add to its Blend since the last step
  FxTail tail;             // its pedals ring on after it fell silent

  float meterLeft = 0, meterRight = 0;
  double sourceValue = 0;  // smoothed mean of its output, as the modulation source "OSC"
  double sourceSum = 0;    // of the output since it last moved
  StereoBuffer output, sidechain;
  // How a routed source is heard, and what comes back from its pedals, if it has any.
  std::array<bool, kSendBanks> sends{};
  bool throughPedals = false;
  StereoBuffer fromPedals;
  std::vector<double> mono;  // its output, for step triggers
  int silentMono = 0;        // its first frames that are 0 already
  SmoothedControl heard;     // 0 while another one's Solo keeps it out of the master
  std::vector<double> heardLane;

  bool IsSilent() const { return !active && tail.IsOver(); }

  void Grow(int frames) {
    output.Grow(frames);
    sidechain.Grow(frames);
    fromPedals.Grow(frames);
    GrowTo(frames, mono);
    GrowTo(frames, heardLane);
  }
  void ClearMono(int frames) {
    if (silentMono >= frames) return;
    std::fill_n(mono.begin(), frames, 0.0);
    silentMono = frames;
  }
  void Silence() {
    tail.Clear();
    meterLeft = meterRight = 0;
    sourceValue = sourceSum = 0;
    ClearMono(int(mono.size()));
    heard.Reset();
  }
};

// What a block of all oscillators is rendered into.
struct OutputBlock {
  double** outputs = nullptr;
  double* master[2] = {};  // the first two outputs; null where there is none
  int outputCount = 0;
  int frames = 0;
  double tempo = 120;  // BPM
  uint64_t clock = 0;  // frames up to this block
};

// Eight engines that hear one another: who feeds whom, in which order they render, and their mix.
// Under the engine lock.
//
// In each block: BeginBlock, the `routing` of each oscillator, FindActivity. When something sounds:
// ConnectModulationSources, FindModulatedBlends, Connect, Render, Mix; else Rest. Macros and
// arpeggiators move in between, because some steps read what others have moved. At last EndBlock.
class Ensemble {
 public:
  // Shows the sound of an oscillator; null is silence. Called once a block for each.
  using Show = std::function<void(int oscillator, const double* left, const double* right)>;
  // Brings the pedals to where their parameters are for this oscillator at a frame, before it goes
  // through them on its way to others.
  using MovePedals = std::function<void(int oscillator, int frame)>;

  Ensemble(std::array<ZarvineDSP, kOscillators>& engines, PedalBoard& pedals, Show show,
           MovePedals movePedals);

  // Makes room for blocks of `frames`, or of the longest so far, and returns which. May allocate.
  int FitBuffers(int frames);
  void Silence();

  void BeginBlock(const OutputBlock& block) { mBlock = block; }
  bool FindActivity();  // true: something sounds, or may start to in this block
  bool HasRested() const { return mHasRested; }  // up to this block
  bool GoesOn() const;                           // somebody who isn't only heard through others
  void Rest();                                   // nothing sounds

  void ConnectModulationSources();  // oscillators whose sound moves parameters of others
  void FindModulatedBlends();       // makes of each `routing.blend` what links make of it
  void Connect(int soloedTracks);   // a bit for each oscillator
  // `macroOwners`: whose LFOs move each macro, a bit for each oscillator. They render first.
  void Render(const std::array<int, kMacros>& macroOwners);
  void Mix();  // into the outputs, or towards the pedals
  void EndBlock();

  // The oscillator whose notes move what all share. The next one takes over with one of the steps
  // in which links move.
  int FirstAudible() const;
  bool MayPassOnLead() const;  // several sound
  // Some listen to others that play after them. They can't know when these fall silent, and learn
  // it with the next step.
  bool HasCircles() const { return mOrder.hasCircles; }

  std::array<PlayedOscillator, kOscillators> oscillators;
  FxOscillators pedalInputs;

 private:
  void FindRoutedSources();
  void ConnectInputs();
  void ConnectBlend(int source, int target);
  void FindSolo(int soloedTracks);
  OscOrder Order(const std::array<int, kMacros>& macroOwners) const;

  bool SendsTo(int source, int target) const;
  bool BlendsIntoOthers(int oscillator) const;
  double FindBlendMotion(int oscillator) const;

  bool MatchNotes();
  void RenderTogether();
  bool BeginSound(int oscillator);
  void ConnectSends(int oscillator);
  void Play(int oscillator, int first, int last);
  void ExpectBlends();
  void FindBlendEnds(int source);
  void EndSound(int oscillator);
  LaneBus& SendLanes(int bank, int source, int target);
  void SendThroughPedals(int source, int first, int last);
  void Distribute(int source, LaneBus& bus, double gain, bool shared, int first, int last);

  void RestOne(int oscillator);
  void FadeFromMaster(int oscillator, const double* heard);
  FxOscillator SendToPedals(int oscillator, bool quiet, const double* heard);
  void AddToOutputs(int oscillator, const double* heard);
  void AddToMaster(PlayedOscillator& played, const double* heard);
  const double* FollowSolo(PlayedOscillator& played, bool quiet);
  void FollowTail(int oscillator);
  void Meter(int oscillator);

  std::array<ZarvineDSP, kOscillators>& mEngines;
  PedalBoard& mPedals;
  Show mShow;
  MovePedals mMovePedals;

  OutputBlock mBlock;
  OscOrder mOrder;
  bool mAnySolo = false;
  bool mHasRested = true;
  uint64_t mLeadStep = 0;     // in which the first audible one was found
  int mSourceFrames = 0;      // since the modulation sources "OSC" last moved
  bool mMatchesAnew = false;  // notes have begun or ended, or others are matched
  ExchangeLanes mLanes;
  std::array<StereoBuffer, kSendBanks> mTaps;  // what a routed source sends, by kind
  StereoBuffer mToPedals;
  std::vector<double> mLoudestKey;  // of such a source: its level in each frame
};

}  // namespace zarvine
