#include "dsp/Voice.h"

#include "dsp/Xorshift.h"

namespace zarvine {

Voice::Voice(OscillatorState& oscillator, int voiceIndex, VoiceExtras& extras)
    : state(oscillator), index(voiceIndex), mExtras(extras) {
  for (int u = 0; u < kMaxUnison; ++u) {
    mDriftRandom[u] = uint32_t(u) * 12345 + 1;
    uint32_t random = mDriftRandom[u];
    mDrift[u] = (RandomUnit(random) * 2 - 1) * 2.5e-5;
  }
}

bool Voice::GetBusy() const {
  if (mTails > 0 || mDeclick.samplesLeft > 0 || closingFadeCount > 0) return true;
  if (gainEnvelope.stage != kEnvelopeIdle) return true;
  return closingFadeCount == 0 && amplitudeLevel >= 1e-4;
}

void Voice::SetSampleRateAndBlockSize(double sampleRate, int) {
  gainEnvelope.sampleRate = filterEnvelope.sampleRate = sampleRate;
  for (LfoGenerator& lfo : lfos) lfo.SetSampleRate(sampleRate);
  mDcFrequency = -1;
}

}  // namespace zarvine
