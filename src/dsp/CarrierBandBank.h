#pragma once

#include "dsp/VocoderBands.h"

namespace zarvine {

// The carrier's side of the vocoder, one per voice: gives each band of the voice the level that the
// same band of the modulator has. Per note: Init and SetBandCount; per block: Rescale; then Process
// as the last step of the voice. Untouched memory stays untouched until the first Process.
class CarrierBandBank : public VocoderBands {
 public:
  void Init();

  // Moves all bands, so that they follow the played key.
  void Rescale(double factor, double sampleRate) { Tune(factor, sampleRate); }

  // Frames first..first+frames-1 of the block, in place. `left` and `right` point to the first of
  // them, the sidechain lanes and the envelopes to the block's start. `sibilance` 0..1 adds the
  // sidechain's highs.
  void Process(double* left, double* right, int first, int frames,
               const VocoderEnvelopes& envelopes, double sampleRate, double sibilance,
               const double* sidechainLeft, const double* sidechainRight);

 private:
  double mSibilance[2][2] = {};  // two one-pole states per channel
};

}  // namespace zarvine
