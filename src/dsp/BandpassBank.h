#pragma once

#include "dsp/VocoderBands.h"

namespace zarvine {

// The modulator's side of the vocoder, one per engine: follows the level of each band of the
// sidechain. Once per block: Tune, then AnalyzeEnvelopes.
class BandpassBank : public VocoderBands {
 public:
  // Fills `envelopes` for `frames` frames (no more than it has room for). A missing or silent
  // channel takes the other one's signal. Offsets are those of "Voc Atk" and "Voc Rel"; `smoothing`
  // 0..1 is the part of the last value that stays each frame.
  void AnalyzeEnvelopes(const double* left, const double* right, int frames, double sampleRate,
                        VocoderEnvelopes& envelopes, double attackOffset, double releaseOffset,
                        double smoothing);

 private:
  alignas(64) double mLevel[2][kVocoderBandSlots] = {};
  alignas(64) double mSmoothed[2][kVocoderBandSlots] = {};
};

}  // namespace zarvine
