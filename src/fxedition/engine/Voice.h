#pragma once

#include "dsp/CarrierBandBank.h"
#include "dsp/DcBlocker.h"
#include "dsp/MultiModeFilter.h"
#include "dsp/ResonanceLimit.h"
#include "dsp/SoftInput.h"
#include "dsp/voice/SynthVoice.h"
#include "dsp/voice/UnisonSpread.h"
#include "dsp/voice/VoiceCrusher.h"
#include "dsp/voice/VoiceDistortion.h"
#include "fxedition/engine/BlockState.h"

namespace fxedition {

// One note of a block: up to 64 waves, reduction of rate and bits, filter, drive, envelope and
// vocoder. Reads all else from the block. Audio thread; allocates nothing.
class Voice : public iplug::SynthVoice {
 public:
  // `carrier` is untouched until the vocoder is on.
  Voice(BlockState& block, zarvine::CarrierBandBank& carrier);

  bool GetBusy() const override { return mBusy; }
  void Trigger(double velocity, bool retrigger) override;
  void Release() override;
  void EndRelease() override;
  // Inputs: "Volume" and "Sustain" for each frame of the piece.
  void ProcessSamplesAccumulating(double** inputs, double** outputs, int inputCount,
                                  int outputCount, int start, int frames) override;

  void Silence();                           // at once
  int SoundingKey() const { return mKey; }  // snapped and transposed

  FxLfo lfos[kLfos];  // settings as the block's, but for "Env Amt"

 private:
  // The time between two events.
  struct Span {
    int start, frames;     // in the piece
    int untilModulation;   // frames, from its start
    bool takesModulation;  // at its start
    int lane;              // where other blocks hear this note, and it hears them
  };
  struct Sound {
    Piece left, right;
  };
  struct Phases {
    bool stereo;            // the side input moves left and right apart; else left is for both
    Piece step[2], way[2];  // cycles: of each frame, and of those before it
    double total[2];        // of all frames
    Piece offset, width;    // "Phase" and "PW"
  };

  void StartFresh(double velocity);
  void StartPhases();
  void StartGlide();

  void SumModulation(int frame);
  void FindPitch();
  void SetTimes();

  void RunPitch(const Span& span, Piece& increment);
  // Returns in how many frames the note still sounds.
  int RunGain(const Span& span, const double* sustain, Piece& amplitude, Piece& fade);
  int FadeOut(const Span& span, const Piece& amplitude, Piece& fade);
  void RunVolume(const Span& span, const double* volume, Piece& gain);
  void RunWaves(const Span& span, const Piece& increment, Sound& sound);
  void RunPhase(const Span& span, const Piece& increment, Phases& phases);
  template <typename Wave>
  void AddWaves(const Span& span, const Phases& phases, Sound& sound, Wave wave);
  void Blend(const Span& span, Sound& sound);
  void Crush(const Span& span, Sound& sound);
  // Fills in what BendResonance needs.
  void Filter(const Span& span, Sound& sound, zarvine::EnteringLevel& entering, Piece& resonance);
  void RunCutoff(const Span& span, const Piece& envelope, Piece& cutoff);
  void LeadIntoFilter(int type, int style, const Span& span, Sound& sound);
  void ResetFilters();
  void ApplyDrive(const Span& span, Sound& sound);
  void ProcessVocoder(const Span& span, Sound& sound);
  void Send(const Span& span, const Sound& sound);

  BlockState& mBlock;
  zarvine::CarrierBandBank& mCarrier;

  bool mBusy = false;  // also while what the envelope has left fades
  zarvine::EnvelopeGenerator mGain{"gain"}, mFilterEnvelope{"filter"};
  double mAmplitude = 0;  // the envelope, smoothed
  int mFading = 0;        // frames until the released note is free; 0: not yet
  double mVelocityTarget = 0;
  zarvine::SmoothedControl mVelocity;
  double mLfoValues[kLfos] = {};

  // What holds until modulation is taken again.
  bool mModulationWanted = true;  // at once
  int mLfoFrames = 1;             // by which the LFOs are behind
  Offsets mOffsets;
  double mPitch = 69;  // in semitones, 69 = A4
  double mFilterVelocity = 1;

  int mKey = 69;
  double mTranspose = 0;  // of the step that started the note, semitones
  // Pitches in Hz. -1: none yet.
  double mFrequency = -1, mTarget = -1, mGlideStart = -1;

  double mPhases[2][zarvine::kMaxUnison];  // cycles, left and right
  // How loud each was at the end of the last span, and how many there were; 0: the note begins.
  double mLevels[2][zarvine::kMaxUnison];
  int mWaves = 0;
  zarvine::UnisonSpread mUnison = {};
  double mPulseWidthOffset = 0;             // of this note
  uint32_t mNoise[2][zarvine::kMaxUnison];  // each wave draws its own, however spans are cut
  zarvine::SmoothedControl mPhaseOffset, mPulseWidth, mCutoff, mResonance, mVolume;
  zarvine::Glide mPan[2], mSensitivity, mEnvelopeAmount;

  zarvine::VoiceCrusher mCrusher;
  zarvine::VoiceDistortion mDrive;
  // Left and right; the second pair makes a "90DEG" band together with the first.
  zarvine::MultiModeFilter mFilters[4];
  bool mMono = true;                      // both sides' ladders have had equal input
  int mFilterType = 0, mFilterStyle = 0;  // that they are
  zarvine::SoftInput mFilterInputs[2];
  double mEntering = 0;  // see EnteringLevel
  zarvine::DcBlocker mBlockers[2];
};

}  // namespace fxedition
