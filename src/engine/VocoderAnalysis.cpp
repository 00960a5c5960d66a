#include "engine/VocoderAnalysis.h"

#include <algorithm>
#include <cmath>

namespace zarvine {

void VocoderAnalysis::SetCapacity(int frames) {
  for (std::vector<double>& copy : mCopy) {
    if (int(copy.size()) < frames) copy.resize(size_t(frames));
  }
}

void VocoderAnalysis::Process(const double* const (&sidechain)[2], int first, int frames,
                              const SlotValues& params, int key, double sampleRate,
                              VocoderEnvelopes& envelopes) {
  if (key >= 0) mTrackingKey = key;
  for (int c = 0; c < 2; ++c) {
    std::copy_n(sidechain[c] + first, frames, mCopy[c].data());
    mEq[c].Tune(params[kSlotVocLow], params[kSlotVocMid], params[kSlotVocHigh], sampleRate);
    mEq[c].Process(mCopy[c].data(), frames);
  }
  const double track = params[kSlotVocTrack];
  mBank.Tune(track > 0.001 ? std::exp2((mTrackingKey - 60) * track / 12) : 1, sampleRate);
  mBank.AnalyzeEnvelopes(mCopy[0].data(), mCopy[1].data(), first, frames, sampleRate, envelopes,
                         params[kSlotVocAttack], params[kSlotVocRelease], params[kSlotVocSmooth]);
}

}  // namespace zarvine
