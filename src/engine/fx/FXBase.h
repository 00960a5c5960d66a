#pragma once

#include <cmath>

namespace zarvine {

// One effect pedal: changes a stereo signal in place. Make it, Init it, give it its parameters and
// Init it again, so that it starts at rest. From then on nothing but Init with another sample rate
// allocates. One thread at a time.
//
// It must not click. What a knob turns glides. With SoftInput a line leads in what comes after a
// rest, and a filter what comes after another type; FxPedalSlot does so where a pedal before this
// one has changed at once, and fades in what a new one hears. PedalBreaks.cpp must know which
// parameters switch the sound, and PedalBreaks.h which is the mix. Reading between samples and
// simple filters take treble off that depends on the sample rate: CreateFxPedal wraps pedals with
// such in SameAtAnyRate.
class FXBase {
 public:
  virtual ~FXBase() = default;

  // Takes the sample rate and falls silent: no tail, smoothed values at their targets.
  virtual void Init(double sampleRate) = 0;

  // `index` counts the pedal's own parameters in the order of the parameter table, `value` is in
  // that table's unit. Unknown indices are ignored.
  virtual void SetParam(int index, double value) = 0;

  // Falls silent and keeps its settings. Costs what its longest lines take to overwrite.
  void Clear();

  // Does ahead what the first samples would pay for, such as taking memory. Keeps the sound.
  virtual void Prepare() {}
  virtual void SetTempo(double /*bpm*/, bool /*playing*/) {}
  virtual void SetSwing(double /*amount*/) {}  // 0..1
  // The settings are another preset's: what would be heard gliding there is there at once.
  virtual void TakePreset() {}
  virtual void SetOversampling(int /*factor*/) {}

  // What a pedal holds while its mix leaves it out grows old: a word that was to echo must not come
  // back in the next verse. `swings`: an LFO moves the mix through 0, and the echoes wait for it.
  virtual void LetMixSwing(bool swings) { mMixSwings = swings; }
  virtual bool HoldsOldSound() const {
    return mKeptFrames > 0 && !mIsEmpty && mLeftOut > mKeptFrames && !mMixSwings;
  }
  // Emptying its lines takes a while. Process does it when the mix returns; who can tell ahead does
  // it before, one pedal at a time.
  virtual void ForgetOldSound();
  // What comes next starts anywhere in its wave: a line that gives it back leads it in.
  virtual void JoinSoftly() {}
  // It takes turns with `leader`, one of its kind that is never behind: what that one finds out by
  // the sound holds for both.
  virtual void PlayAlong(const FXBase& /*leader*/) {}

  // Parameters hold for the whole buffer, but the mix glides to its new value. A signal that stops
  // being finite ends as silence, and the pedal starts anew: one bad sample must not mute the sound
  // for good.
  void Process(double* left, double* right, int frames);
  void Process(double& left, double& right) { Process(&left, &right, 1); }

 protected:
  virtual void Render(double* left, double* right, int frames) = 0;
  virtual void ClearSound() = 0;  // and what glides is where its knob is

  // Moves a value on to its knob by one frame, so that a turn isn't heard as a row of small steps.
  static void FollowKnob(double& now, double knob) {
    now += 0.01 * (knob - now);
    if (std::abs(knob - now) < 1e-6) now = knob;
  }

  // What moves in a pedal starts with the first sound since it was cleared, not with the buffer
  // that this comes in: how many frames are to be passed over.
  int FramesToSound(const double* left, const double* right, int frames);

  // Called with Init by pedals that give back later what they took in.
  void HoldSound(double sampleRate) { mKeptFrames = int(kKeptSeconds * sampleRate); }

  double mMix = 0;  // 0..1: how much of the effect Render mixes in

 private:
  friend class SameAtAnyRate;  // whose pedals do together what each would do by itself
  bool WaitsForSound() const;
  bool ReturnsOldSound() const;  // with the next Process, unless it forgets

  static constexpr double kKeptSeconds = 1;  // longer than a rhythm leaves the mix at 0

  int GlideMix(double* left, double* right, int frames);

  double mHeardMix = 0;  // on its way to mMix
  int mKeptFrames = 0;   // for which it may be left out
  int mLeftOut = 0;      // frames since it was heard
  bool mIsEmpty = true, mMixSwings = false;
  bool mIsWaiting = true;  // for a sound, since it was cleared
};

// Below this mix a pedal leaves signal and state alone; what its lines hold plays on when it is
// soon turned up again.
constexpr double kLeastMix = 0.001;

}  // namespace zarvine
