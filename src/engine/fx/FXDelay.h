#pragma once

#include "dsp/SoftInput.h"
#include "engine/fx/DelayLine.h"
#include "engine/fx/FXBase.h"
#include "engine/fx/VoltageBlocker.h"

namespace zarvine {

// A line for either side, in milliseconds or note values.
class FXDelay : public FXBase {
 public:
  enum Param { kTime1, kTime2, kFeedback, kMix, kSync, kType };  // ms, ms, %, %, on, as below
  enum Type { kMono, kStereo, kTape, kPingPong, kMulti };

  FXDelay();
  void Init(double sampleRate) override;
  void SetParam(int index, double value) override;
  void Prepare() override;
  void JoinSoftly() override { mRested = true; }
  void SetTempo(double bpm, bool playing) override;
  void SetSwing(double amount) override { mSwing = amount; }
  void TakePreset() override { mJump = true; }

 protected:
  void Render(double* left, double* right, int frames) override;
  void ClearSound() override;

 private:
  struct Pair {
    double left, right;
  };
  Pair Targets() const;
  double Bounce() const { return mType == kPingPong; }
  // What the lines take of a sound. Two that play alike don't bounce: then the left one takes all.
  Pair Inputs(double left, double right) const {
    return {left + mBounceNow * (right - left) / 2, right - mBounceNow * right};
  }
  void TakeIn(const double* left, const double* right, double* inLeft, double* inRight, int frames);
  Pair TakeBack(int type, Pair echoes);
  template <typename Route>
  void Run(double* left, double* right, int frames, Route route);
  template <typename Route>
  void RunSettled(double* left, double* right, int frames, Route& route);

  double mSampleRate = 44100;
  double mTime1Ms = 500, mTime2Ms = 500;
  double mFeedback = 0, mFeedbackNow = 0;
  double mBounceNow = 0;  // 0..1
  bool mSync = false;
  int mType = kMono;
  double mTempo = 120, mSwing = 0;
  bool mPlaying = false;
  // The delays go to their targets at once: only a turn of the knob or another tempo bends the
  // echoes on their way.
  bool mJump = false;
  bool mRested = false;  // what comes in doesn't join what the lines end with
  SoftInput mInputs[2];
  VoltageBlocker mBlocker;

  DelayLine mLeft, mRight;
  Pair mDelay{};        // samples, gliding to the targets
  Pair mOld{};          // from where they jumped, and how much of it is still heard
  double mOldGain = 0;  // 0..1
  Pair mTape{};         // low-passed feedback
  // What the echoes' way back was, and how much of it is still heard, 0..1: each echo would repeat
  // a step.
  int mOldType = kMono;
  double mOldTypeGain = 0;
};

}  // namespace zarvine
