#pragma once

#include "dsp/VocoderBands.h"

namespace zarvine {

// The carrier's side of the vocoder, one per voice: gives each band of the voice the level that the
// same band of the modulator has. For each new note and when the number of bands changes: Init and
// SetBandCount. Per block: Rescale. Then Process, as the voice's last step.
class CarrierBandBank : public VocoderBands {
 public:
  void Init();

  // Moves all bands, so that they follow the played key. True when that has silenced them.
  bool Rescale(double factor, double sampleRate) { return Tune(factor, sampleRate); }

  // Changes `frames` frames of the voice, which are frames first, first + 1 ... of the block.
  // `left` and `right` point to the first of them; the sidechain lanes and the envelopes start with
  // the block. `sibilance`, 0..1, adds the sidechain's highs.
  void Process(double* left, double* right, int first, int frames,
               const VocoderEnvelopes& envelopes, double sampleRate, double sibilance,
               const double* sidechainLeft, const double* sidechainRight);

 private:
  void Silence();
  void AddSibilance(int channel, double* samples, const double* sidechain, int frames,
                    double amount);

  bool mSounded;            // since Init
  double mSibilance[2][2];  // two one-pole states per channel
};

}  // namespace zarvine
