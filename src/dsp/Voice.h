#pragma once

#include <cstdint>
#include <span>

#include "dsp/DcBlocker.h"
#include "dsp/EnvelopeGenerator.h"
#include "dsp/FrameMath.h"
#include "dsp/LfoGenerator.h"
#include "dsp/MultiModeFilter.h"
#include "dsp/NoteTail.h"
#include "dsp/OscillatorState.h"
#include "dsp/SynthVoice.h"
#include "dsp/VoiceEffects.h"

namespace zarvine {

constexpr int kMaxUnison = 64;

class AWTables;
struct SampleHead;
struct VoiceExtras;
struct VoiceFrames;
struct VoiceSpan;

// The last 32 frames at which a voice's wave began a new cycle, for a display that stands still.
// Times are frames of OscillatorState::blockStart, with fractions.
struct CycleMarks {
  static constexpr int kCapacity = 32;
  double times[kCapacity];
  int count = 0, next = 0;
  uint64_t nextFrame = 0;  // the frame that follows the last one seen

  void Clear() { count = 0, nextFrame = 0; }
  void Add(double time) {
    times[next] = time;
    next = (next + 1) % kCapacity;
    if (count < kCapacity) ++count;
  }
  double Newest(int i) const { return times[(next + kCapacity - 1 - i) % kCapacity]; }
};

// One voice of an oscillator: plays a note with the oscillator's waveform, unison, filter,
// envelopes, LFOs and effects, and adds it to the oscillator's output and to what the oscillator
// sends to others. The allocator starts and releases it; it frees itself when it has faded out.
// Audio thread only. Each file Voice*.cpp holds one stage.
class Voice final : public iplug::SynthVoice {
 public:
  Voice(OscillatorState& state, int index, VoiceExtras& extras);

  bool GetBusy() const override;
  bool IsGainStageActive() const override { return closingFadeCount > 0; }
  void Trigger(double level, bool isRetrigger) override;
  void Release() override;
  // `inputs`: lane 1 is the amplitude envelope's sustain level for each frame.
  void ProcessSamplesAccumulating(double** inputs, double** outputs, int inputCount,
                                  int outputCount, int startIndex, int frameCount) override;
  void SetSampleRateAndBlockSize(double sampleRate, int blockSize) override;

  // Silence at once.
  void HardReset();
  // Free at once; what still sounds runs out in a few milliseconds.
  void HandOffToTail();

  OscillatorState& state;
  const int index;

  // The note.
  int closingFadeCount = -1;  // -1 free, 0 sounding, else frames left of the last fade
  bool noteReleased = true;
  int laneKey = -1;  // lane in which other oscillators hear the note
  int currentKey = -1, rampKey = -1, lastTriggeredKey = -1;
  int pitchClass = -1;  // after scale and MIDI map
  double amplitudeLevel = 0;
  int64_t arpPhraseId = 0;
  double arpNoteOffset = 0, arpNoteOffsetInUse = 0;  // semitones

  // Pitch in Hz. To glide, set glideStartFrequency and currentFrequency to the start and
  // glidePending.
  double targetFrequency = 440;
  double currentFrequency = -1;  // -1: takes the target
  double glideStartFrequency = 0;
  bool glidePending = false;

  EnvelopeGenerator gainEnvelope{"gain"}, filterEnvelope{"filter"};
  LfoGenerator lfos[kLfos];
  CycleMarks cycleMarks;

  bool IsSounding() const { return GetBusy() || amplitudeLevel > 1e-4; }
  bool PlaysKey(int k) const { return k == lastKey || k == currentKey || k == rampKey || k == key; }

 private:
  friend class VoiceGroup;
  friend class VoiceSet;
  class SamplePlayer;

  static constexpr int kTapAttackFrames = 64;

  // Note start.
  struct LinkedNoteInfo {
    bool present = false, tie = false, glide = false;
    double glideFrom = -1;  // Hz
  };
  struct NoteStart {
    LinkedNoteInfo linked;
    int key = 0;           // that sounds
    double semitones = 0;  // the same with tuning and bend
    bool tied = false, strongTie = false;
    bool continues = false;  // legato: the sound goes on
  };
  LinkedNoteInfo TakeLinkedNote();
  void TakeArpNoteInfo();
  void FindStartPitch(NoteStart& note);
  void FindTies(NoteStart& note);
  int ChooseLane(const NoteStart& note);
  void StopReleasedNotesOfKey(const NoteStart& note);
  void StartLfos();
  void ContinueLegato(const NoteStart& note);
  void StartAfresh(const NoteStart& note);
  bool IsFedByRetrigger() const;
  void StartPhases(const NoteStart& note);
  void StartRandom();
  void StartGlide(const NoteStart& note);
  void StartSample();
  double GetModulatedValue(int slot, double base) const;
  double SongSeconds() const;

  void ReleaseKey();
  void ResetSound();
  void FinishNote();

  void LeaveTail(int newLane);
  void RenderTails(double** outputs, int first, int frames);
  void RenderTail(NoteTail& tail, double** outputs, int first, int frames);

  // Voices of other oscillators that play the same note.
  Voice* FindKey(const OscillatorState& source, int wanted) const;
  Voice* FindPartner(const OscillatorState& source) const;
  bool HearsNotesOf(int source) const;
  int SelectSourceLane() const;
  bool IsHeardByOthers() const;

  // Once per span, in this order. False when the voice has nothing to play but tails.
  bool BeginSpan(VoiceSpan& span, double** inputs, double** outputs, int first, int frames);
  void UpdatePitch(VoiceSpan& span);
  double PitchBend() const;  // semitones
  void PrepareSends(VoiceSpan& span);
  void SumModulation(VoiceSpan& span);
  void RunOwnLfo(int lfo, VoiceSpan& span);
  void FollowSharedLfo(int lfo, VoiceSpan& span);
  void AddNoteLfos(VoiceSpan& span);
  void PrepareInputs(VoiceSpan& span);
  void PrepareUnison(VoiceSpan& span);
  void SetEnvelopeTimes(const VoiceSpan& span);
  void RefreshSample();
  void PrepareVocoder(const VoiceSpan& span);

  // For each stretch of frames, in this order: the controls, then the sound.
  void RenderSound(const VoiceSpan& span, VoiceFrames& frames, int count);
  void RunLevels(const VoiceSpan& span, VoiceFrames& frames, int wanted);
  void FollowEnvelope(const double* envelope, double* level, int count);
  void RunClosingFade(VoiceFrames& frames, const double* level, int wanted);
  void RunPitch(const VoiceSpan& span, VoiceFrames& frames);
  void RunGlide(const VoiceSpan& span, VoiceFrames& frames);
  void RunPhase(const VoiceSpan& span, VoiceFrames& frames);
  void RunFilterControls(const VoiceSpan& span, VoiceFrames& frames);
  void FindCutoff(const VoiceSpan& span, const VoiceFrames& frames, double* hz);
  void FollowSteepCutoff(double* hz, int count, bool complexSound);
  double SteepCutoffCoefficient(double target, bool complexSound);
  void ReadInputs(const VoiceSpan& span, VoiceFrames& frames);
  void RenderOscillator(const VoiceSpan& span, VoiceFrames& frames);
  struct UnisonVoice {
    double ratio, left, right;  // of the frequency; gains
  };
  UnisonVoice Unison(const VoiceSpan& span, int u) const;
  void AddPlainWaves(const VoiceSpan& span, VoiceFrames& frames, int reads);
  void AddWaves(const VoiceSpan& span, VoiceFrames& frames);
  void MarkCycles(const VoiceSpan& span, const VoiceFrames& frames, double phase, double ratio,
                  const double* increments);
  bool HasSample() const;
  void TakeSample();
  void PlaceSampleHead(SampleHead& head, double position, double start, double end);
  void RenderSample(const VoiceSpan& span, VoiceFrames& frames);
  void ApplyInputs(const VoiceSpan& span, VoiceFrames& frames);
  MultiModeFilter& Filter(int form) { return mFilters[form]; }
  void RenderOutput(const VoiceSpan& span, VoiceFrames& frames, double** outputs);
  void RunPan(const VoiceSpan& span, VoiceFrames& frames);
  void WriteSends(const VoiceSpan& span, VoiceFrames& frames);
  bool GivesWay(bool taps) const;

  const AWTables* mTables = nullptr;
  VoiceExtras& mExtras;
  double* mLfoLanes[kLfos] = {};  // output of each LFO, by frame of the block

  // Level.
  double mVelocityTarget = 0;
  SmoothedControl mVelocity, mVolume;
  int mCrossfadeCount = 0;  // frames left of the fade-in that hides where the wave starts
  double mCrossfadePosition = 0, mCrossfadeStep = 0;
  int mSilenceCount = 0;  // frames until a silent voice asks again whether it may end

  // Modulation sources of the note.
  double mKeytrack = 0, mFlipFlop = 1;
  double mLfoValues[kLfos] = {};

  // Waves.
  int mGlideHold = 0;               // frames left of a short legato glide
  SmoothedControl mPhaseOffset{0};  // cycles, by modulation
  double mPulseWidthOffset = 0;
  uint32_t mNoiseState = 1;
  double mPhases[2][kMaxUnison] = {};  // cycles, left and right
  double mDrift[kMaxUnison];           // of the pitch, as a part of it
  uint32_t mDriftRandom[kMaxUnison];

  // Sample.
  const SampleBuffer* mSample = nullptr;  // valid while the generation is the oscillator's
  int mSampleGeneration = -1;
  double mSampleBaseFrequency = 261.6255653005986;

  // Inputs, smoothed, left and right.
  bool mInputsRead = false;
  double mDfmInput[2] = {}, mAfmInput[2] = {}, mAmInput[2] = {};
  unsigned mSpectralUsed = 0;  // sources whose spectral blend is running, a bit each

  // Filter: the first pair is the main one, the second makes a "90DEG" band with it.
  MultiModeFilter mFilters[4];
  SmoothedControl mCutoff, mResonance;
  double mLogCutoff = -1000, mLogStep = 0;

  // Effects and output.
  VoiceDistortion mDistortion;
  VoiceCrusher mCrusher;
  bool mCarrierReady = false;
  int mCarrierBands = 0;
  DcBlocker mDcBlockers[2];
  double mDcFrequency = -1;  // Hz, for which the blockers are set
  SmoothedControl mPan;
  double mPanAngle = -1, mPanCosine = 1, mPanSine = 0;
  bool mStereo = false;  // the right side has differed from the left in this note

  // Sends.
  SmoothedControl mSendGains[kSendBanks];
  double mSendGain = 1;
  int mTapAttack = 0;

  // The end of the sound so far, from which tails start.
  bool mHasSounded = false;
  SignalEnd mOutputEnd, mSendEnds[kSendBanks];
  NoteTail mDeclick;  // a fade that the voice plays itself
  int mTails = 0;     // fades of OscillatorState::tails that are this voice's
};

inline std::span<Voice> OscillatorState::ActiveVoices() const {
  return {voices, size_t(activeVoices)};
}

}  // namespace zarvine
