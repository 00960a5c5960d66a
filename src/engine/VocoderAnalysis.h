#pragma once

#include <vector>

#include "dsp/BandpassBank.h"
#include "dsp/SlotValues.h"
#include "engine/SidechainEq.h"

namespace zarvine {

// The modulator's side of the vocoder: shapes the sidechain, splits it into bands and leaves their
// levels where the voices read them, before these render. Audio thread.
class VocoderAnalysis {
 public:
  // Allocates when the capacity grows.
  void SetCapacity(int frames);
  void SetBandCount(int count) { mBank.SetBandCount(count); }

  // Fills `envelopes` for these frames of the block. The bands follow `key`; -1: the one before.
  void Process(const double* const (&sidechain)[2], int first, int frames, const SlotValues& params,
               int key, double sampleRate, VocoderEnvelopes& envelopes);

 private:
  SidechainEq mEq[2];
  BandpassBank mBank;
  std::vector<double> mCopy[2];
  int mTrackingKey = 60;
};

}  // namespace zarvine
