#pragma once

#include "dsp/FrameMath.h"
#include "dsp/NoteTail.h"
#include "dsp/voice/VoiceSpan.h"

namespace zarvine {

// What a voice sends to other oscillators and to the pedals between them.
class VoiceSends {
 public:
  void StartNote();
  void ContinueNote() { mAttack = kAttackFrames; }

  // After the voice's own output. A voice that gives way to a newer one of its key fades here.
  void Write(const OscillatorState& state, const VoiceSpan& span, VoiceFrames& frames,
             bool givesWay);

  // From which tails start.
  SignalEnd ends[kSendBanks];
  double keyLevel = 0;

 private:
  void WriteKeyLevel(const VoiceFrames& frames, const double* gain, double* levels);
  void FindBankGain(int bank, const OscillatorState& state, const VoiceSpan& span,
                    const VoiceFrames& frames, double* gain);

  static constexpr int kAttackFrames = 64;

  double mGain = 1;
  int mAttack = 0;  // frames left in which the note's level rises for the pedals
  SmoothedControl mBankGains[kSendBanks];
};

}  // namespace zarvine
