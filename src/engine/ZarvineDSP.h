#pragma once

#include <array>
#include <memory>
#include <optional>
#include <utility>
#include <vector>

#include "dsp/OscillatorState.h"
#include "engine/Arpeggiator.h"
#include "engine/ChordGlide.h"
#include "engine/EngineBlock.h"
#include "engine/LfoRestarts.h"
#include "engine/MidiVoiceHost.h"
#include "engine/NoteRoute.h"
#include "engine/VocoderAnalysis.h"
#include "engine/VoiceControls.h"

namespace zarvine {

class VoiceSet;
struct VoiceNeeds;

// The engine of one oscillator: takes MIDI and parameter changes, smooths and sums what its voices
// read, and renders them block by block. Everything runs under the engine lock.
//
// In each block Zarvine calls, for all engines: BeginBlock, ProcessLfos, ProcessMidiMsg for notes
// of its own. ModulatedGlobals plays the arpeggiators, which ends what can restart LFOs. Then
// Ensemble connects the engines and renders them in pieces, in the order of ComputeOscillatorOrder.
// An engine that plays alone, as in tests, needs no more than BeginBlock, ProcessLfos and
// ProcessBlock. What voices read of an engine, OscillatorState, is open to the plug-in too.
class ZarvineDSP : public MidiVoiceHost, public OscillatorState {
 public:
  explicit ZarvineDSP(int oscillator = 0);
  ~ZarvineDSP() override;

  // ---- Set-up and resets (EngineReset.cpp)

  // Allocates for blocks of `blockSize` frames (below 1: as before, or 512) and silences
  // everything. Parameters stay.
  void Reset(double newSampleRate, int blockSize);
  void SetBlockCapacity(int frames);
  // Takes the memory of the voices that these notes need, which lasts longer than a block. Any
  // thread but the audio thread, before the polyphony changes.
  void TakeVoiceMemory(const VoiceNeeds& needs) const;

  void KillAllNotes();  // silence at once
  void CutAllNotes();   // the same without a click: what sounds runs out in a few milliseconds
  void ResetModulationState();
  void ResetModSmoothing();
  void ResetLfoPhases();
  void ClearLinkedNoteState();

  // ---- Parameters (EngineParameters.cpp)

  // `index` is a slot or one of the global parameters that engines know (ParamIndex.h); others are
  // ignored. `value` has the parameter's own unit.
  void SetParam(int index, double value);

  // ---- Notes (EngineMidi.cpp)

  void ProcessMidiMsg(const iplug::IMidiMsg& message, const NoteRoute& route = {});
  // New notes `chord` take the place of those in `sounding`: glides pair them up, and until
  // EndLinkedNotes an arpeggiator or legato oscillator (true) holds back the note-offs of others.
  bool ApplyLinkedNoteMask(const std::array<bool, kKeys>& sounding,
                           const std::array<bool, kKeys>& chord);
  void EndLinkedNotes();

  // Plays as the arpeggiator of the link group's root does; see Arpeggiator::FollowRoot.
  void FollowArpeggiator(ZarvineDSP& root, bool copyRunning);
  void TakeOwnArpSteps();  // and the other settings, after it has followed

  // ---- Each block (EngineBlock.cpp; LFOs and what moves arpeggiators: EngineModulation.cpp)

  void BeginBlock(const EngineBlock& block);
  void SetSongTurn(const SongTurn& turn) { mSongTurn = turn; }  // of this block, for arpeggiators
  void ProcessLfos();
  void ProcessArpeggiator();  // once a block; ProcessBlock does it when nobody has
  // The same in parts, for steps that something triggers: PlayArpeggiator up to the block's end.
  void BeginArpeggiator();
  void FindArpModulation();  // before the first one that follows this one's begins
  void PlayArpeggiator(int last);
  bool HasNewNote() const;              // one waits for this block
  void ProcessBlock(double** outputs);  // overwrites left and right
  // ... in pieces, so that oscillators can go from note to note together.
  void BeginRender(double** outputs);
  int TakeNotes(int frame);  // that begin and end there; returns until which frame they can play
  // For oscillators that hear notes of others, when all have taken theirs. `anew`: any.
  void FindPartners(bool anew);
  void PlayLfosAhead(int first, int last);  // the notes' own, for others that play before this one
  void PlayNotes(double** outputs, int first, int last);
  void EndRender();
  void EndBlock();

  // Connections hold until the next ClearConnections; null is none.
  void ClearConnections();  // sends, taps and blend inputs
  void SetSidechainInput(const double* left, const double* right);
  // What LFOs and arpeggiators add to a macro: a value for each frame, or null, and one that stands
  // for the block.
  void SetMacroModulation(int macro, const double* lane, double blockValue);

  // ---- Modulation (EngineModulation.cpp)

  // After changes of modulation.depths: this for an LFO's, else modulation.routesDirty = true.
  void UpdateLfoActive(int lfo);
  void SetLfoExternallyUsed(int lfo, bool used);
  void RefreshModulationSums();
  void UpdateSampleLoopWindow();

  // ---- For the plug-in and the editor

  bool IsVoiceSoundingForKey(int key) const;
  // Ages in frames of the two newest cycle starts of the voice whose wave is shown; -1 none.
  std::pair<double, double> GetWaveformSyncPoints();
  int SoundingPitchClasses() const { return mSoundingPitchClasses; }  // bit p: class p sounds
  // Where its sample plays, 0..1. At its end it doesn't, though the key may still be held.
  std::optional<float> SoundingSamplePlace() const;

 private:
  int BeginSpan(int start, int frames) override;
  void RenderSpan(double** inputs, double** outputs, int start, int frames) override;

  void AddVoice();
  void SetUpLfos(Voice& voice);
  void Renew(LfoGenerator& lfo, const LfoSettings& settings) const;
  void SetLfoParam(int slot, double value);
  void SetArpParam(int slot, double value);
  void SetPolyphony(int count);
  void UpdatePolyMode();
  void RefreshLoop();

  bool IsInSplit(int key) const;
  void TakeSources(const iplug::IMidiMsg& message);
  void TakeNoteOn(int key, int sourceKey, int offset);
  void TakeNoteOff(int key);
  void ForgetNotes();
  void ClearNoteState();

  void ReleaseUnheldNotes(bool running);
  void ForgetGlides();
  void AnalyseSidechain(int last);
  void StartChordGlides();
  bool HasWork() const;
  void SumMacros();
  void SumLfos(int frame);
  void SumArpeggiator();
  bool IsMovedByArpeggiator() const;
  int FollowPitchBend(int start, int frames);
  double LfoParamOffset(int slot, int lfo) const;
  void FindSwitchedLfos();
  bool HearsSwitchedLfo() const;
  void RenderLfo(int lfo, int first);
  void RestartLfos();
  void StopLfo(int lfo);
  void FindPitchClasses();
  VoiceControls::Values ControlValues() const;
  void RenderControls(int first);  // from this frame of the block on
  bool IsAnyVoiceBusy() const;

 public:
  Arpeggiator arpeggiator;

 private:
  const std::unique_ptr<VoiceSet> mVoices;
  VoiceControls mControls;
  VocoderAnalysis mVocoder;
  int mAnalysed = 0;         // frames of this block whose sidechain it has heard
  bool mNotesBegin = false;  // which it follows
  LfoRestarts mLfoRestarts;
  LfoMotion mLfoStarts[kLfos];  // where those that follow others were when the block began
  // What makes an LFO another one at once.
  struct LfoWay {
    int shape, retrigMode;
    bool sync, hold, mirror;
    bool operator==(const LfoWay&) const = default;
  };
  LfoWay mLfoWays[kLfos] = {};
  const double* mMacroLanes[kMacros] = {};
  int mFrames = 0;     // of this block
  bool mRests = true;  // see EngineBlock
  bool mTransportRunning = false;
  bool mArpeggiatorDone = false;   // in this block
  bool mHasArpModulation = false;  // for this block
  bool mPlays = false;             // in this block
  SongTurn mSongTurn;

  int mBendNext = 0;  // frame in which a bend takes its next step

  ChordGlide mChordGlide;
  // While notes are linked.
  bool mHoldsBackNoteOffs = false;
  std::array<bool, kKeys> mChordKeys{};
  std::vector<iplug::IMidiMsg> mHeldBack;

  int mTrackedVoice = -1;
  iplug::Relaxed<int> mSoundingPitchClasses = 0;
};

}  // namespace zarvine
