#include "dsp/voice/Voice.h"

#include "dsp/voice/VoiceExtras.h"

namespace zarvine {

Voice::Voice(OscillatorState& oscillator, int voiceIndex, VoiceExtras& extras)
    : state(oscillator),
      index(voiceIndex),
      mExtras(extras),
      mWaves(extras.spreads[voiceIndex]),
      mSample(voiceIndex, extras.sampleHeads[voiceIndex]) {}

bool Voice::GetBusy() const {
  if (mTails > 0 || mDeclick.samplesLeft > 0 || closingFadeCount > 0) return true;
  if (gainEnvelope.stage != kEnvelopeIdle) return true;
  return closingFadeCount == 0 && amplitudeLevel >= 1e-4;
}

void Voice::SetSampleRateAndBlockSize(double sampleRate, int) {
  gainEnvelope.sampleRate = sampleRate;
  for (LfoGenerator& lfo : lfos) lfo.SetSampleRate(sampleRate);
  mDcFrequency = -1;
}

}  // namespace zarvine
