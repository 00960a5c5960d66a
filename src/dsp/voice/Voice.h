#pragma once

#include <cstdint>
#include <span>

#include "dsp/DcBlocker.h"
#include "dsp/EnvelopeGenerator.h"
#include "dsp/FrameMath.h"
#include "dsp/LfoGenerator.h"
#include "dsp/NoteTail.h"
#include "dsp/OscillatorState.h"
#include "dsp/voice/SynthVoice.h"
#include "dsp/voice/VoiceCrusher.h"
#include "dsp/voice/VoiceDistortion.h"
#include "dsp/voice/VoiceFilter.h"
#include "dsp/voice/VoiceInputs.h"
#include "dsp/voice/VoicePan.h"
#include "dsp/voice/VoiceSample.h"
#include "dsp/voice/VoiceSends.h"
#include "dsp/voice/VoiceSwitches.h"
#include "dsp/voice/VoiceWaves.h"

namespace zarvine {

struct VoiceExtras;

// One voice of an oscillator: plays a note with the oscillator's waveform, unison, filter,
// envelopes, LFOs and effects, and adds it to the oscillator's output and to what the oscillator
// sends to others. The allocator starts and releases it; it frees itself when it has faded out.
// Audio thread only. Its own files are Voice_*.cpp; each stage has its own class Voice*.
class Voice final : public iplug::SynthVoice {
 public:
  Voice(OscillatorState& state, int index, VoiceExtras& extras);

  bool GetBusy() const override;
  bool IsGainStageActive() const override { return closingFadeCount > 0; }
  void Trigger(double level, bool isRetrigger) override;
  void Release() override;
  void EndRelease() override;
  // `inputs`: lane 1 is the amplitude envelope's sustain level for each frame.
  void ProcessSamplesAccumulating(double** inputs, double** outputs, int inputCount,
                                  int outputCount, int startIndex, int frameCount) override;
  void SetSampleRateAndBlockSize(double sampleRate, int blockSize) override;

  // Silence at once.
  void HardReset();
  // Free at once; what still sounds runs out in a few milliseconds.
  void HandOffToTail();
  // The same for a voice that won't be rendered any more: another one plays its end.
  void LeaveSoundTo(Voice& other);
  // Fills in the lanes of its LFOs for others that render before it.
  void PlayLfosAhead(int first, int frames);
  // What sourceLane should be, among the notes that sound now.
  int SelectSourceLane() const;
  // Finds the notes of OscillatorState::lfoSources whose LFOs this one hears: `anew` when any have
  // begun or ended, else only drops those that have faded out.
  void FollowLfoPartners(bool anew);

  OscillatorState& state;
  const int index;

  // The note.
  int closingFadeCount = -1;  // -1 free, 0 sounding, else frames left of the last fade
  int laneKey = -1;           // lane in which other oscillators hear the note
  int sourceLane = -1;        // in which it hears those of OscillatorState::matchedSources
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

  EnvelopeGenerator gainEnvelope{"gain"};
  LfoGenerator lfos[kLfos];

  const CycleMarks& Cycles() const { return mWaves.cycleMarks; }
  bool IsReleased() const { return gainEnvelope.released; }  // free ones, too
  bool IsSounding() const { return GetBusy() || amplitudeLevel > 1e-4; }
  bool PlaysKey(int k) const { return k == lastKey || k == currentKey || k == rampKey || k == key; }

 private:
  friend class VoiceGroup;
  friend class VoiceSet;

  // Note start (Voice_Start.cpp; pitches of other notes: Voice_GlideStart.cpp).
  struct LinkedNoteInfo {
    bool present = false, tie = false, glide = false;
    double glideFrom = -1;  // Hz
  };
  struct NoteStart {
    LinkedNoteInfo linked;
    int key = 0;           // that sounds
    double semitones = 0;  // the same with tuning and bend
    bool tied = false, strongTie = false;
    bool followsOther = false;  // see KeyArrival
    bool continues = false;     // legato: the sound goes on
  };
  LinkedNoteInfo TakeLinkedNoteInfo();
  void TakeArpNoteInfo();
  void FindStartPitch(NoteStart& note);
  void FindTies(NoteStart& note);
  int ChooseLane(const NoteStart& note);
  void StopReleasedNotesOfKey(const NoteStart& note);
  void StartLfos();
  void ContinueLegato(const NoteStart& note);
  void StartAfresh(const NoteStart& note);
  void StartGlide(const NoteStart& note);
  void StartSample();
  bool IsFedByRetrigger() const;
  double GetModulatedValue(int slot, double base) const;

  // Note end (Voice_Start.cpp, Voice_Tail.cpp).
  void ReleaseKey();
  void ResetSound();
  void Free();
  void LeaveTail(int newLane);
  void Declick(int lane, const SignalEnd& sound, const SignalEnd (&sends)[kSendBanks]);
  void RenderTails(double** outputs, int first, int frames);
  void RenderTail(NoteTail& tail, double** outputs, int first, int frames);

  // Voices of other oscillators that play the same note (Voice_Partners.cpp).
  Voice* FindKey(const OscillatorState& source, int wanted) const;
  Voice* FindPartner(const OscillatorState& source) const;

  // Once per span (Voice_Render.cpp). False when the voice has nothing to play but tails.
  bool BeginSpan(VoiceSpan& span, double** inputs, double** outputs, int first, int frames);
  void UpdatePitch(VoiceSpan& span);
  double PitchBend() const;  // semitones
  void FindSends(VoiceSpan& span);
  void FadeOverSwitches(const VoiceSpan& span);
  void SetEnvelopeTimes(const VoiceSpan& span);
  void PrepareVocoder(const VoiceSpan& span);

  // The modulation of a span (Voice_Lfos.cpp).
  void SumModulation(VoiceSpan& span);
  void SumSharedSources(VoiceSpan& span);
  void RunLfos(VoiceSpan& span);
  const double* RunOwnLfo(int lfo, const VoiceSpan& span);  // these return its lane
  const double* FollowSharedLfo(int lfo, const VoiceSpan& span);
  void AddNoteLfos(VoiceSpan& span);
  void EndNoteLfos(int first, int last);
  void HoldSteps(VoiceSpan& span);
  double LfoAtStart(int lfo) const;

  // For each stretch of frames: the controls and the sound up to the filter, which VoiceGroup runs;
  // then the rest.
  void RenderSound(const VoiceSpan& span, VoiceFrames& frames, int count);
  void RunLevels(const VoiceSpan& span, VoiceFrames& frames, int wanted);
  void FollowEnvelope(const double* envelope, double* level, int count);
  void RunClosingFade(VoiceFrames& frames, const double* level, int wanted);
  void RunPitch(const VoiceSpan& span, VoiceFrames& frames);
  void RunGlide(const VoiceSpan& span, VoiceFrames& frames);
  void RenderOutput(const VoiceSpan& span, VoiceFrames& frames, double** outputs);
  void AddToMix(const VoiceSpan& span, const VoiceFrames& frames, double** outputs);
  bool GivesWay(bool taps) const;

  VoiceExtras& mExtras;
  double* mLfoLanes[kLfos] = {};  // output of each LFO, by frame of the block

  // Level.
  static constexpr double kVelocityFollow = 0.002;  // of its way in each frame
  double mVelocityTarget = 0;
  SmoothedControl mVelocity, mVolume, mSensitivity;
  bool mVolumeMoves = false;  // by its links, which need no smoothing
  int mCrossfadeCount = 0;    // frames left of the fade-in that hides where the wave starts
  double mCrossfadePosition = 0, mCrossfadeStep = 0;
  VoiceSwitches mSwitches;
  bool mJumps = false;  // something else breaks off: a legato note has started an LFO anew
  int mRiseLeft = 0, mRiseLength = 1;  // frames in which the sound after a switch fades in
  int mGlideHold = 0;                  // frames left of a short legato glide

  // Modulation sources of the note.
  double mKeytrack = 0, mFlipFlop = 1;
  double mLfoValues[kLfos] = {};
  const Voice* mLfoPartners[kOscillators] = {};
  bool mHasSteps = false;  // stepped parameters have taken their first values in this note

  // Stages, in the order of the sound.
  VoiceInputs mInputs;
  VoiceWaves mWaves;
  VoiceSample mSample;
  VoiceFilter mFilter;
  VoiceDistortion mDistortion;
  VoiceCrusher mCrusher;
  VoicePan mPan;
  DcBlocker mDcBlockers[2];
  double mDcFrequency = -1;  // Hz, for which the blockers are set
  bool mCarrierReady = false;
  int mCarrierBands = 0;
  VoiceSends mSends;
  bool mStereo = false;  // the right side has differed from the left in this note

  // The end of the sound so far, from which tails start.
  bool mHasSounded = false;
  SignalEnd mOutputEnd;
  NoteTail mDeclick;  // a fade that the voice plays itself
  int mTails = 0;     // fades of OscillatorState::tails that are this voice's
};

inline std::span<Voice> OscillatorState::ActiveVoices() const {
  return {voices, size_t(activeVoices)};
}

}  // namespace zarvine
