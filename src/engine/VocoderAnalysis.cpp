#include "engine/VocoderAnalysis.h"

#include <algorithm>
#include <cmath>

#include "dsp/voice/Voice.h"

namespace zarvine {

void VocoderAnalysis::SetCapacity(int frames) {
  for (std::vector<double>& copy : mCopy) {
    if (int(copy.size()) < frames) copy.resize(size_t(frames));
  }
}

void VocoderAnalysis::Process(OscillatorState& state, int frames) {
  for (const Voice& voice : state.ActiveVoices()) {
    if (voice.GetBusy() && voice.currentKey >= 0) mTrackingKey = voice.currentKey;
  }
  const BlockValues& p = state.params;
  const double* input[2] = {state.sidechainLeft, state.sidechainRight};
  for (int c = 0; c < 2; ++c) {
    std::copy_n(input[c], frames, mCopy[c].data());
    mEq[c].Tune(p[kSlotVocLow], p[kSlotVocMid], p[kSlotVocHigh], state.sampleRate);
    mEq[c].Process(mCopy[c].data(), frames);
  }
  const double track = p[kSlotVocTrack];
  mBank.Tune(track > 0.001 ? std::exp2((mTrackingKey - 60) * track / 12) : 1, state.sampleRate);
  mBank.AnalyzeEnvelopes(mCopy[0].data(), mCopy[1].data(), frames, state.sampleRate,
                         state.vocoderEnvelopes, p[kSlotVocAttack], p[kSlotVocRelease],
                         p[kSlotVocSmooth]);
}

}  // namespace zarvine
