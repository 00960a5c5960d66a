#pragma once

#include <array>
#include <span>
#include <vector>

#include "dsp/OscillatorState.h"
#include "engine/ArpClock.h"
#include "engine/ArpPattern.h"
#include "engine/EngineBlock.h"
#include "engine/KeyList.h"
#include "engine/LfoRestarts.h"
#include "engine/MidiEventQueue.h"
#include "framework/core/Relaxed.h"

namespace zarvine {

enum ArpClockMode : int {
  kArpTransport = 0,  // "Transpt": enters at the song's current step
  kArpStepReset,      // "StepRes": the next step after the first note is step 1
  kArpKeyReset        // "KeyRes": every note starts at step 1 at once
};

// The editor draws the steps while they play.
struct ArpSettings {
  template <typename T>
  using Shared = iplug::Relaxed<T>;

  Shared<double> rate = 1;  // Hz; with `sync` the knob's position selects a note value
  Shared<bool> sync = false;
  Shared<int> clockMode = kArpTransport;
  Shared<int> steps = kArpSteps;
  Shared<double> swing = 0;  // 0..1
  Shared<int> type = kArpUp;
  Shared<bool> keyStep = false;  // a step for each key press

  Shared<double> stepGate[kArpSteps];     // part of the step that sounds; 0 is a rest
  Shared<int> stepPitch[kArpSteps] = {};  // semitones
  Shared<double> stepVelocity[kArpSteps];
  Shared<bool> stepJoin[kArpSteps] = {};  // sounds on into the next step

  ArpSettings() {
    std::fill_n(stepGate, kArpSteps, 1.0);
    std::fill_n(stepVelocity, kArpSteps, 1.0);
  }
};

// What else decides about its steps.
struct ArpMotion {
  double rateMod = 0, stepsMod = 0, swingMod = 0, typeMod = 0;  // in knob travel
  // How much each step varies, 0..1, and its modulation.
  double speedRandom = 0, noteRandom = 0, lengthRandom = 0, velocityRandom = 0;
  double speedRandomMod = 0, noteRandomMod = 0, lengthRandomMod = 0, velocityRandomMod = 0;

  // The parameter that steps "StepTrig" and selects the step of "Unlocked", written by the plug-in
  // before each block while something modulates it.
  iplug::Relaxed<bool> stepTriggerLinked = false;
  std::vector<double> stepTriggerLane;          // by frame
  iplug::Relaxed<double> stepTriggerValue = 0;  // for frames beyond the lane
  // Frames after each step in which it hears no other trigger.
  int triggerPause = 0;
};

// The 16-step sequencer of an oscillator. While it is on it takes the oscillator's notes and plays
// its own into the engine's MIDI queue. A step's pitch does not change the key of the note: the
// voice that plays it adds it. Everything runs under the engine lock.
//
// Per block: QueueInput for each message, the modulation fields, BeginBlock, PlayTo its end.
class Arpeggiator : public ArpMotion {
 public:
  Arpeggiator(OscillatorState& oscillator, MidiEventQueue& notesOut, LfoRestarts& lfoRestarts);

  void ReserveBuffers(int frames);  // allocates

  // `sequenced`: from the arrangement; `keepPattern`: goes on where it is.
  void QueueInput(const iplug::IMidiMsg& message, bool sequenced, bool keepPattern);
  void BeginBlock(int frames, const SongTurn& turn = {});
  // Plays up to this frame of the block. Behind it the outputs stay as they are until it goes on.
  void PlayTo(int last);
  // The next frame in which something triggers a step, or with `outputs` in which these may change;
  // `end` when there is none before it.
  int NextTrigger(int end, bool outputs) const;
  void SetSustain(bool down);
  bool IsSustainDown() const { return mSustainDown; }

  void SetEnabled(bool on);
  void ReleaseNotes(int offset);  // queues note-offs for all that sounds
  void Reset();                   // releases and forgets every note; the next step is the first
  void ClearNotes();              // the same for an engine that is silent already
  void ResyncToTransport();       // steps start in time with the song again
  void RestartRandom() { mPosition.random = {}; }
  void RestartTiming();  // after changes of "Arp Sync", "Arp Retrig" and "Arp KeySt"
  void SetClockMode(int mode);
  void SetKeyStep(bool on);
  // Steps as the root of a link group does: its settings, and with copyRunning its position. What
  // moves and varies the root's steps holds for both until LeadItself. In a block that both have
  // begun the root plays first, and brings its followers along to each of its steps.
  void FollowRoot(Arpeggiator& root, bool copyRunning);
  void LeadItself();
  bool IsFollowing() const { return mRoot != this; }
  bool IsTriggered() const { return mRoot->stepTriggerLinked; }

  // No note is held, waits or sounds, as always while it is off.
  bool IsIdle() const;
  bool HasNewKey() const;  // pressed since the last block

  // ---- Modulation outputs within the block; 0 while off. OscillatorState has those of its end.
  std::span<const double> StepOutput() const { return mStepOutput; }
  double OutputAt(int output, int frame) const;
  // For voices that start at a frame: they read the outputs of that frame. Returns when these
  // change. Notes that sound on into a joined step take its pitch.
  int TakeOutputs(int frame);
  bool HasJoinedSteps() const { return mHasJoinedSteps; }  // in this block

  ArpSettings settings;
  double masterSwing = 0;  // 0..1

  iplug::Relaxed<int> currentStep = -1;  // for the editor; -1 before the first one

 private:
  struct Input {
    iplug::IMidiMsg message;
    bool sequenced, keepPattern;
  };
  // Where the sequence is; a linked oscillator copies it from its root.
  struct Position {
    int step = -1;           // before the first one
    double stepPhase = 0;    // of the step that runs, 0..1
    int lastStepCount = -1;  // of the transport's steps; -1 none counted yet
    int stepOffset = 0;
    bool restartPending = false;    // the next step starts the pattern
    bool stepResetPending = false;  // ... and is step 1, in "StepRes"
    struct DelayedStep {
      bool pending = false, joined = false;
      int countdown = 0;  // frames
    } delayed;
    ArpTransportClock clock;
    StepPulse pulse;
    bool triggerHigh = false;
    int deafFrames = 0;  // see triggerPause

    KeyList sounding;  // started and not stopped yet
    ArpRandom random;
    double speedScale = 1;  // drawn for each step
    double noteRandomOffset = 0, lengthRandomOffset = 0, velocityRandomOffset = 0;
  };
  // What holds for one span of a block.
  struct Span {
    int first, last;  // frames of the block
    double rate;      // steps per second
    int steps, type;
    double swing;
  };

  // The block that plays.
  struct Block {
    int frames = 0, done = 0;
    double beat = 0;  // of frame `done`
    SongTurn turn;
  };

  void Handle(const Input& input);
  void HandleNoteOn(const Input& input);
  void NotesChanged(bool keepPattern);

  void RunSpan(int last);
  void RunWithTransport(const Span& span);
  void TransportStep(const Span& span, int frame, int count);
  void RunFree(const Span& span);
  void RunKeyStep(const Span& span);
  void RunTriggered(const Span& span);
  void RunDirect(const Span& span);
  void DelayStep(double lateness, bool joined);
  void PlayDelayedStep(const Span& span, int frame);
  void EndGate(int frame, double position, bool joinHolds);
  void SetStep(const Span& span, int step);
  void AdvanceStep(const Span& span);
  void ReleaseForNext(const Span& span, int frame);
  void WritePulse(int frame, bool newStep, double rate);
  double TriggerValue(int frame) const;
  bool IsTriggerHigh(int frame, bool before) const;
  bool HearsTrigger();
  int DirectStep(int frame) const;
  int StepCount() const;
  int Type() const;
  double StepRate() const;

  void PlayStep(const Span& span, int offset, bool releasePrevious);
  void PlayChord(int step, int offset);
  void PlayNote(int step, int offset);
  int VelocityOf(const ArpPattern::Note& note, int step) const;
  void DrawVariations();
  void StartNote(const ArpPattern::Note& note, int lane, int velocity, int offset);
  bool SpreadsChords() const;
  bool IsLegato() const { return state.params.IsOn(kSlotLegato); }
  void PublishNotes();
  void PublishOutputs(int frame);

  void TakePlaceOf(const Arpeggiator& root);
  void BringFollowers(int frame);

  Arpeggiator* mRoot = this;  // whose motion holds
  std::vector<Arpeggiator*> mFollowers;
  OscillatorState& state;
  MidiEventQueue& queue;
  LfoRestarts& restarts;

  ArpPattern mPattern;
  KeyList mSustainReleased;  // keys let go while the pedal was down
  bool mSustainDown = false;
  std::vector<Input> mInput;  // by offset
  std::vector<double> mStepOutput;
  // The outputs within this block. When there are too many changes the last ones fall together.
  struct Outputs {
    int from;  // frame
    std::array<double, 4> values;
    bool joins;  // a joined step, whose pitch is:
    double noteOffset;
  };
  std::array<Outputs, 128> mOutputs{};
  size_t mOutputCount = 1;
  bool mStepSet = false, mStepJoins = false;  // since they were published
  bool mHasJoinedSteps = false;
  Position mPosition;
  Block mBlock;
  // A phrase is what one run of held keys plays; 0 is live playing.
  int64_t mPhraseCounter = 0, mPhraseId = 0;
};

}  // namespace zarvine
