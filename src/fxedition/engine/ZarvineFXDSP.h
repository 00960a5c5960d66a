#pragma once

#include "dsp/CarrierBandBank.h"
#include "dsp/PagedRow.h"
#include "engine/ChordGlide.h"
#include "engine/MidiVoiceHost.h"
#include "engine/VocoderAnalysis.h"
#include "engine/VoiceControls.h"
#include "engine/fx/CutFade.h"
#include "fxedition/engine/BlockState.h"
#include "fxedition/engine/FxArpeggiator.h"

namespace fxedition {

class Voice;

constexpr int kVoices = 128;  // of each block

// The engine of one block: takes notes and parameters and renders its voices.
//
// The plug-in calls, for every piece: ProcessMidiMsg and SetParam for what has come, BeginPiece for
// all blocks, which moves their LFOs, then ProcessBlock. What its voices and the window read,
// BlockState, is open to the plug-in too. Audio thread; allocates nothing.
class ZarvineFXDSP : public zarvine::MidiVoiceHost, public BlockState {
 public:
  ZarvineFXDSP();
  ~ZarvineFXDSP() override;

  void Reset(double newSampleRate);  // no piece is rendered; falls silent
  // `index` is a slot of the block or one of the global parameters that blocks know; others are
  // ignored. `value` has the parameter's own unit.
  void SetParam(int index, double value);
  void ProcessMidiMsg(const iplug::IMidiMsg& message);
  void CutNotes();  // silence at once

  // `lfosUsed`, a bit each, are those that move something outside the block.
  void BeginPiece(const SongTime& now, int frames, unsigned lfosUsed);
  void ProcessBlock(double** outputs);  // overwrites left and right
  // Notes sound or are about to.
  bool IsActive() const {
    return AreVoicesActive() || !IsMidiQueueEmpty() || !arpeggiator.IsIdle() || mCut.IsFading();
  }

  FxArpeggiator arpeggiator{*this, queue};

 private:
  int BeginSpan(int start, int frames) override;
  void AddVoice();
  void FadeOver();
  bool IsArpOn() const { return params.IsOn(kSlotArpOn); }
  void SetLfoParam(int slot);
  void SwitchArpeggiator();
  void UpdatePolyMode();
  void TakeSources(const iplug::IMidiMsg& message);
  void RebuildModulationRoutes();
  void ProcessLfos(unsigned lfosUsed, int lastFrame);
  void AnalyseSideInput();
  void StartChordGlides();

  zarvine::PagedRow<Voice> mVoices;  // as many as have been needed
  zarvine::ZeroPages mCarriers;      // a CarrierBandBank for each voice, of which few are ever used
  int mFrames = 0;
  zarvine::LinearRamp mWheel;
  zarvine::StereoSmoother mLevels;
  Piece mVolume, mSustain;
  zarvine::ChordGlide mChordGlide;
  int mNoteClock = 0;  // frames
  zarvine::VocoderAnalysis mVocoder;
  zarvine::CutFade mCut;  // where a switch changes the sound at once
};

}  // namespace fxedition
