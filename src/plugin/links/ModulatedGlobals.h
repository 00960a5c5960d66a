#pragma once

#include <array>
#include <atomic>
#include <span>
#include <vector>

#include "dsp/ModulationLinks.h"
#include "engine/fx/FxParamChange.h"
#include "framework/core/IParam.h"
#include "plugin/GlobalLinks.h"

namespace zarvine {

class Ensemble;
class PedalBoard;
class ZarvineDSP;

// A parameter above the oscillator blocks, and what moves it.
struct MovedGlobal {
  int index = 0;       // in the parameter table
  FxNodeId node = -1;  // whose pedal it belongs to; -1 none
  int pedalParam = 0;
  double min = 0, max = 1;
  // Linked sources, a bit each.
  uint8_t macros = 0, oscillators = 0, lfos = 0, arps = 0;
  uint8_t performance = 0;  // from kSharedPitchBend on

  bool IsPerFrame() const { return macros | lfos | arps; }
};

// Master Cutoff and Reso, the macros, the pedals' parameters and what steps arpeggiators: they
// follow their knobs and links block by block. Under the engine lock, except where any thread may
// ask.
//
// In each block: BeginBlock, Collect, RunArpeggiators, MoveMaster, and MovePedals whenever pedals
// are about to run.
class ModulatedGlobals {
 public:
  static constexpr int kMost = 10 + kFxChains * kPedalParams;  // the first 10 have no pedal

  // A macro that an oscillator's LFO or arpeggiator moves.
  struct MacroSource {
    int macro, source;  // OwnModSource
  };

  // `params`: the plug-in's, by ParamIndex.
  ModulatedGlobals(std::span<const iplug::IParam> params, const GlobalLinks& links,
                   std::array<ZarvineDSP, kOscillators>& engines, PedalBoard& pedals,
                   const Ensemble& ensemble);

  void LinksChanged() { mListBuilt = false; }  // any thread
  void FitBuffers(int frames);

  // Macros glide to their knobs in steps, which begin with a block.
  unsigned GlidingMacros() const;  // a bit each
  int FramesToMacroStep(int most) const;

  void BeginBlock(int frames, uint64_t clock);  // `clock`: of the first frame
  void Collect();                               // what links exist; the block walks only these
  // `silent`: nothing has sounded yet, so macros are at their knobs at once. `withOscillators`:
  // their sound may step arpeggiators, too.
  void RunArpeggiators(bool silent, bool withOscillators);
  void MoveMaster(bool silent, bool moves);  // `moves`: within the block, too
  void Settle() {                            // at their knobs, between blocks
    MoveMacros(true);
    MoveMaster(true, false);
  }
  // Brings pedals to their values at a frame: those of one routed source, or (-1) those that all
  // others are heard through. What moves by itself takes new values every kFxStepFrames, and where
  // somebody begins to sound.
  void MovePedals(int routedSource, int frame);
  void ShowMacros();

  // The oscillators whose LFOs move each macro, a bit for each.
  std::array<int, kMacros> MacroOwners() const;

  // Built by Collect.
  std::array<MovedGlobal, kMost> params;
  int count = 0;
  uint8_t movingOscillators = 0;  // a bit for each whose sound, LFOs or arpeggiator move any of it
  std::array<MacroSource, kMacros * kOwnModSources> macroSources;
  int macroSourceCount = 0;
  bool perFrame = false;  // some pedal parameter moves within a block
  // What has only one value for each block, moved by oscillators and by the player.
  bool movesSteps = false, playerSteps = false;
  uint8_t sourcedMacros = 0;          // a bit for each that LFOs or arpeggiators move
  bool stepsTriggerSteps = false;     // arpeggiators may trigger one another's steps, or their own
  uint8_t triggeringOscillators = 0;  // a bit for each whose sound triggers steps

  // What links add to each macro right now, for the editor.
  std::array<iplug::Relaxed<double>, kMacros> macroMotion;

 private:
  // Parts of Collect.
  void CollectMacroSources();
  void Add(int param, FxNodeId node);  // to `params`; `node`: whose pedal it belongs to, or -1
  void CollectStepTriggers();          // StepTriggers.cpp
  void TellWhoseLfosAreUsed();

  double Knob(int param) const { return mParams[size_t(param)].HeardValue(); }
  double ModulatedValue(const MovedGlobal& param, double base, int sourceOscillator,
                        int frame) const;
  void MoveMacros(bool silent);
  void SumMacros(int first, int last);                               // MacroModulation.cpp
  void FindStepTriggers(int first, int last, bool withOscillators);  // StepTriggers.cpp
  void FollowHeard();

  std::span<const iplug::IParam> mParams;
  const GlobalLinks& mLinks;
  std::array<ZarvineDSP, kOscillators>& mEngines;
  PedalBoard& mPedals;
  const Ensemble& mEnsemble;

  int mFrames = 0;
  uint64_t mClock = 0;  // frames
  std::atomic<bool> mListBuilt{false};
  int mNodesRevision = -1;
  // Where the first ten are on the way to their knobs.
  std::array<double, 10> mSmoothed{};
  std::array<int, kMacros> mMacroWaits{};  // frames until each macro's next step on that way
  // Macros that move others come first, or these would follow them a block later.
  std::array<uint8_t, kMacros> mMacroOrder{0, 1, 2, 3, 4, 5, 6, 7};
  // How far the first two, Master Cutoff and Reso, move in each frame of a block.
  std::array<std::vector<double>, 2> mMoves;
  std::array<std::vector<double>, kMacros> mMacroLanes;  // what LFOs and arpeggiators add to macros
  uint8_t mMovedMacros = 0;                              // that they add anything to
  // What triggers steps hears the oscillators kStepFrames late. Their sound, by the clock.
  std::array<std::array<double, kStepFrames>, kOscillators> mHeard{};
  int mHeardFrames = 0;  // that they have played since
  FxParamChangeList mPedalChanges;
  // Who has moved pedals in this block and the last one: a bit for each oscillator that is heard
  // through them, then one for each routed source.
  uint32_t mThroughPedals = 0, mThroughPedalsBefore = 0;
};

}  // namespace zarvine
