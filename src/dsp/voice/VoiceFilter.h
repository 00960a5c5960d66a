#pragma once

#include "dsp/DcBlocker.h"
#include "dsp/EnvelopeGenerator.h"
#include "dsp/FrameMath.h"
#include "dsp/MultiModeFilter.h"
#include "dsp/SoftInput.h"
#include "dsp/voice/VoiceSpan.h"

namespace zarvine {

// The filter of a voice: how cutoff and resonance move, and the filters themselves, which
// VoiceGroup runs in step with those of other voices.
class VoiceFilter {
 public:
  void StartNote();
  void Release() { mEnvelope.StartRelease(); }
  void Silence();
  // For another kind of filter: what this one has left would burst out of it.
  void ChangeKind();
  // The sound that enters next doesn't go on where the last one was.
  void TakeOtherSound() { mJoins = true; }

  // Once per span.
  void Prepare(const SlotValues& params, double sampleRate, const VoiceSpan& span);
  // Fills in cutoff, resonance and steepSine.
  void RunControls(const SlotValues& params, const ControlLanes& lanes, const VoiceSpan& span,
                   VoiceFrames& frames);
  // Before the filter: a step in what comes in would ring in its resonance.
  void LeadIn(VoiceFrames& frames);
  // Bends what the resonance has added to the left or right side of the voice, which `gain` has
  // brought to the level at which it is heard. `blocker`: the sound has been through this one, and
  // through the pan; null: through neither.
  static void LimitResonance(const VoiceSpan& span, const VoiceFrames& frames, const double* gain,
                             const DcBlocker* blocker, double* sound);

  // Left and right; the second pair makes a "90DEG" band together with the first.
  MultiModeFilter forms[4];

 private:
  static constexpr double kNoLog = -1000;

  bool RunEnvelope(double knob, const VoiceModulation& sum, const VoiceFrames& frames,
                   double* envelope);
  int FindCutoff(const SlotValues& params, const ControlLanes& lanes, const VoiceSpan& span,
                 const VoiceFrames& frames, double* hz);
  void FollowSteepCutoff(double* hz, int count);
  void FollowSteepSine(VoiceFrames& frames);
  double SteepCutoffCoefficient(double target);

  double mSampleRate = 44100;
  EnvelopeGenerator mEnvelope{"filter"};
  SoftInput mInputs[2];
  bool mJoins = false;      // another sound begins
  bool mIsComplex = false;  // no plain sine; the note would jump if it became one again
  SmoothedControl mCutoff, mResonance, mSteepIncrement[2];
  double mEntering = 0;                      // see EnteringLevel
  double mLogCutoff = kNoLog, mLogStep = 0;  // of the "90DEG" cutoff's last target
};

}  // namespace zarvine
