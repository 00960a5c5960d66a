#pragma once

#include "dsp/CarrierBandBank.h"
#include "dsp/SpectralBlend.h"
#include "dsp/SpliceStretch.h"
#include "dsp/Voice.h"

namespace zarvine {

// One place at which a voice reads its sample; each unison voice has one. Positions in frames.
struct SampleHead {
  double position;
  int direction;  // +1 or -1
  double gain;
  double loopStart, loopEnd;  // as they were when the head entered or last jumped
  double pulseWidth;          // smoothed; below 0: takes the next value as it is
  bool inLoop;
  bool jumped;  // has been through the loop's end, so that the loop fades in too

  // Where the head came from when it jumped, fading out.
  double partnerPosition, partnerGain;
  bool leaving;  // the fade after a jump runs by itself, not by position

  SpliceStretch stretch, partnerStretch;
};

// What only some notes need. It lives in zeroed memory that costs nothing until it is used.
struct VoiceExtras {
  SampleHead heads[kMaxUnison];
  CarrierBandBank carrier;
  SpectralBlendState spectral[kOscillators];  // by source
};

}  // namespace zarvine
