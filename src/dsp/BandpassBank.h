#pragma once

#include "dsp/VocoderBands.h"

namespace zarvine {

// The modulator's side of the vocoder, one per engine: follows the level of each band of the
// sidechain. For each stretch of frames: Tune, then AnalyzeEnvelopes.
class BandpassBank : public VocoderBands {
 public:
  BandpassBank() : VocoderBands(), mLevels(), mSmoothed() { SetBandCount(8); }

  // Fills `envelopes` for `frames` frames from `first` on, no more than it has room for. A channel
  // that is missing or silent takes the other one's signal. The offsets are "Voc Atk" and "Voc
  // Rel"; `smoothing`, 0..1, is the part of the last value that stays from frame to frame.
  void AnalyzeEnvelopes(const double* left, const double* right, int first, int frames,
                        double sampleRate, VocoderEnvelopes& envelopes, double attackOffset,
                        double releaseOffset, double smoothing);

 private:
  BandLanes mLevels[2][kBandGroups];  // by channel
  BandLanes mSmoothed[2][kBandGroups];
};

}  // namespace zarvine
