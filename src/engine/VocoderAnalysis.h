#pragma once

#include <vector>

#include "dsp/BandpassBank.h"
#include "dsp/OscillatorState.h"
#include "engine/SidechainEq.h"

namespace zarvine {

// The modulator's side of the vocoder: shapes the sidechain, splits it into bands and leaves their
// levels where the voices read them. Once per block, before the voices render. Audio thread.
class VocoderAnalysis {
 public:
  // Allocates when the capacity grows.
  void SetCapacity(int frames);
  void SetBandCount(int count) { mBank.SetBandCount(count); }

  // Reads the sidechain of the state and fills its envelopes.
  void Process(OscillatorState& state, int frames);

 private:
  SidechainEq mEq[2];
  BandpassBank mBank;
  std::vector<double> mCopy[2];
  int mTrackingKey = 60;  // of the last busy voice
};

}  // namespace zarvine
